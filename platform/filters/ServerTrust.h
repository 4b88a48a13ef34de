// Certificates that nobody vouches for, and that a person has accepted: each counts for the server that showed it, and
// for no other. It holds until the program ends. Any thread.
#pragma once

#include <QString>

#include <ctime>
#include <optional>

class ServerTrust {
public:
    struct Certificate {
        QByteArray Key;      // "sha256//...", of its public key, as libcurl takes it
        QByteArray File;     // where it lies, for libavformat
        QByteArray Name;     // one that it carries; empty: it has none, and libavformat can't check it
        std::time_t Day = 0; // on which it was valid, if it isn't today
    };

    // On which the certificates are looked at that this thread gets from libavformat's servers. 0: today.
    static inline thread_local std::time_t Day = 0;

    // In a film that this thread has opened. Perhaps the place was left since nobody vouches for its server.
    static inline thread_local QString LeftPlace;

    static void Accept(const QString& address, const Certificate& certificate);
    static std::optional<Certificate> Of(const QString& address); // nothing: others must vouch for that server

    static QString ServerOf(const QString& address); // "https://host:443"
};
