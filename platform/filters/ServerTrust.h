// platform/filters/ServerTrust.h
// Servers whose certificates nobody vouches for, and what a person has said of them. It holds until the program ends.
// Any thread.
#pragma once

#include <QString>

class ServerTrust {
public:
    enum Word { Unasked, Unanswered, Accepted, Refused };

    static Word Of(const QString& address);
    static void Note(const QString& address, Word word);

    // Whether somebody must vouch for it. Not where a person wants it all the same, or was asked and isn't there.
    static bool IsNeeded(const QString& address);

    static QString ServerOf(const QString& address); // "host:443"
};
