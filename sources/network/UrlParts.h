// The one reader of addresses for all of the player's own network code. What is escaped stays so: "%2F" is no "/".
#pragma once

#include <QByteArray>

#include <optional>

struct TURLParts {
    QByteArray Url;      // all of it, ready to be sent
    QByteArray Protocol; // "http", in lower case
    QByteArray Host;     // an IPv6 address without its brackets
    int Port = 0;        // 0: the protocol's own
    QByteArray Path;     // with the query; at least "/"
    QByteArray User, Password;

    QByteArray HostHeader(int usualPort) const; // "host", "host:8080" or "[::1]:8080"
};

// Nothing: it is no address, or holds control characters, which a server would take for more of the request.
std::optional<TURLParts> ParseURL(const QByteArray& text);

// Where a redirect leads: a whole address, or a path on the same server.
std::optional<TURLParts> FollowRedirect(const TURLParts& from, const QByteArray& location);

QByteArray URLDecode(const QByteArray& text);
QByteArray URLEscape(const QByteArray& text); // what may not stand in an address; an escape that is there stays
