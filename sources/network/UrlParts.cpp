/*
 * Takes an address apart into what a request needs, and joins it again in one form. ParseURL cuts
 * protocol, login, host and path, ReadHost parts host from port, and HostHeader puts these two
 * together again. Escapes in the path are kept, while those in the login are decoded.
 * FollowRedirect builds a whole address and sends it through ParseURL, so a redirect has to pass
 * the same checks.
 */
#include "sources/network/UrlParts.h"

#include <algorithm>
#include <cctype>

namespace {

// Both digits must be there: "%2" at the end of the text is no escape.
bool IsEscape(QByteArrayView text, qsizetype at)
{
    return at + 2 < text.size() && text[at] == '%' && std::isxdigit(uchar(text[at + 1]))
        && std::isxdigit(uchar(text[at + 2]));
}

// Without the cast, bytes from 0x80 on, as in UTF-8, could be negative and count as control
// characters.
bool IsControl(char one) { return uchar(one) < ' ' || one == '\x7F'; }

// "host", "host:80", "[::1]:80".
bool ReadHost(QByteArrayView text, TURLParts& parts)
{
    qsizetype end = text.startsWith('[') ? text.indexOf(']') : text.indexOf(':');
    if (text.startsWith('[')) {
        if (end < 0)
            return false;
        parts.Host = text.sliced(1, end - 1).toByteArray();
        end++;
    } else {
        parts.Host = text.first(end < 0 ? text.size() : end).toByteArray();
    }
    // After a host in brackets `end` has moved past the "]", so in both forms a colon must stand
    // here: "[::1]x" is refused. "host:" has an empty port, which leaves 0.
    if (end >= 0 && end < text.size()) {
        bool isNumber = false;
        const int port = text.sliced(end + 1).toByteArray().toInt(&isNumber);
        if (text[end] != ':' || (isNumber && (port < 0 || port > 65535)))
            return false;
        parts.Port = isNumber ? port : 0;
    }
    return !parts.Host.isEmpty();
}

} // namespace

QByteArray URLDecode(const QByteArray& text)
{
    QByteArray plain;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (IsEscape(text, i)) {
            plain += char(text.mid(i + 1, 2).toInt(nullptr, 16));
            i += 2;
        } else {
            plain += text[i];
        }
    }
    return plain;
}

QByteArray URLEscape(const QByteArray& text)
{
    constexpr QByteArrayView forbidden = " \"#<>[\\]^`{|}\x7F";
    QByteArray escaped;
    for (qsizetype i = 0; i < text.size(); i++) {
        const char one = text[i];
        // "a b%2F%zz" becomes "a%20b%2F%25zz". Escaping the result once more changes nothing, and
        // bytes from 0x80 on pass as they are.
        const bool isPlain = one == '%' ? IsEscape(text, i) : !IsControl(one) && !forbidden.contains(one);
        escaped += isPlain ? QByteArray(1, one) : '%' + QByteArray(1, one).toHex().toUpper();
    }
    return escaped;
}

QByteArray TURLParts::HostHeader(int usualPort) const
{
    // ReadHost leaves a colon only in a host that stood in brackets, so they are put back here.
    const QByteArray host = Host.contains(':') ? '[' + Host + ']' : Host;
    return Port && Port != usualPort ? host + ':' + QByteArray::number(Port) : host;
}

std::optional<TURLParts> ParseURL(const QByteArray& written)
{
    const QByteArray text = written.trimmed();
    if (std::ranges::any_of(text, IsControl))
        return {};
    TURLParts parts;
    const qsizetype mark = text.indexOf("://");
    if (mark <= 0)
        return {};
    parts.Protocol = text.first(mark).toLower();
    const QByteArray rest = text.sliced(mark + 3);

    const auto endOfHost = std::ranges::find_if(rest, [](char one) { return one == '/' || one == '?' || one == '#'; });
    QByteArray host = rest.first(endOfHost - rest.begin());
    const QByteArray path = URLEscape(rest.sliced(host.size()));
    parts.Path = path.startsWith('/') ? path : '/' + path;

    // The last "@" ends the login and the first colon ends the name: "me:a@b@host" gives "me",
    // "a@b" and "host". An "@" in the path isn't seen here.
    if (const qsizetype at = host.lastIndexOf('@'); at >= 0) {
        const QByteArray login = host.first(at);
        const qsizetype colon = login.indexOf(':');
        parts.User = URLDecode(login.first(colon < 0 ? login.size() : colon));
        parts.Password = colon < 0 ? QByteArray() : URLDecode(login.sliced(colon + 1));
        host = host.sliced(at + 1);
    }
    if (host.contains(' ') || !ReadHost(host, parts))
        return {};
    parts.Url = parts.Protocol + "://" + parts.HostHeader(0) + parts.Path;
    return parts;
}

std::optional<TURLParts> FollowRedirect(const TURLParts& from, const QByteArray& location)
{
    // The login goes along only to the same protocol and server, or another server would get the
    // password. "host" and "host:80" count as the same, and a login in the new address wins.
    const auto withLogin = [&](std::optional<TURLParts> next) {
        constexpr int usualPort = 80;
        const auto server = [](const TURLParts& url) { return url.HostHeader(usualPort).toLower(); };
        if (next && next->User.isEmpty() && next->Protocol == from.Protocol && server(*next) == server(from)) {
            next->User = from.User;
            next->Password = from.Password;
        }
        return next;
    };
    const QByteArray to = location.trimmed();
    const qsizetype firstSlash = to.indexOf('/');
    if (to.isEmpty())
        return {};
    if (const qsizetype mark = to.indexOf("://"); mark > 0 && mark < firstSlash)
        return withLogin(ParseURL(to));
    if (to.startsWith("//"))
        return withLogin(ParseURL(from.Protocol + ':' + to));
    const QByteArray server = from.Protocol + "://" + from.HostHeader(0);
    // The query goes first, as it may hold slashes. From "/a/b?x=/1", "c" leads to "/a/c" and "?y"
    // to "/a/b?y".
    QByteArray folder = from.Path.split('?').first();
    if (!to.startsWith('?')) // that is the same place, asked for something else
        folder.truncate(folder.lastIndexOf('/') + 1);
    return withLogin(ParseURL(server + (firstSlash == 0 ? to : folder + to)));
}
