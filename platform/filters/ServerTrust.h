// platform/filters/ServerTrust.h
// Certificates that nobody vouches for, and that a person has accepted: each counts for the server that showed it, and
// for no other. It holds until the program ends. Any thread.
#pragma once

#include <QString>

#include <optional>

class ServerTrust {
public:
    struct Certificate {
        QByteArray Key;  // "sha256//...", of its public key, as libcurl takes it
        QByteArray File; // where it lies, for libavformat
        QByteArray Name; // one that it carries; empty: libavformat can't check it, since it has none or is too old
    };

    static void Accept(const QString& address, const Certificate& certificate);
    static std::optional<Certificate> Of(const QString& address); // nothing: others must vouch for that server

    static QString ServerOf(const QString& address); // "https://host:443"
};
