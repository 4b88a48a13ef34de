// What a web server said when an address was looked at. It goes with the item, so that no source asks again only to
// find out what it is.
#pragma once

#include <QByteArray>
#include <QString>

struct TServerAnswer {
    QString Url;         // where it was found, behind all redirects
    QByteArray Type;     // "audio/mpeg", in lower case
    int64_t Length = 0;  // in bytes; 0: it has no end, or nobody knows
    int BitRate = 0;     // kbit/s, of a station that says so
    bool IsText = false; // a list or a manifest, which leads elsewhere
    QByteArray Start;    // the first bytes

    // Not empty: the address led there with a login, which libavformat loses on the way, or by way of a server that is
    // trusted only since a person said so. That counts for no other, so who can't tell them apart begins at `Url`.
    QString LedFrom = {};
};
