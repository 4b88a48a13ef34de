#include "sources/network/HTTPDownload.h"

using namespace std::chrono_literals;

// https://www.rfc-editor.org/rfc/rfc9110 section 14.4
std::optional<TContentRange> ParseContentRange(const QByteArray& text)
{
    const QList<QByteArray> parts = text.simplified().toLower().split(' ');
    const qsizetype dash = parts.last().indexOf('-'), slash = parts.last().indexOf('/');
    if (parts.size() != 2 || parts[0] != "bytes" || dash <= 0 || slash < dash)
        return {};
    bool areNumbers[3] {};
    const TContentRange range { parts[1].first(dash).toLongLong(&areNumbers[0]),
        parts[1].sliced(dash + 1, slash - dash - 1).toLongLong(&areNumbers[1]),
        parts[1].sliced(slash + 1).toLongLong(&areNumbers[2]) };
    const bool isSound = areNumbers[0] && areNumbers[1] && areNumbers[2] && range.First >= 0
        && range.First <= range.Last && range.Last < range.Total;
    return isSound ? std::optional(range) : std::nullopt;
}

bool THTTPDownload::GoTo(int64_t position)
{
    client.Connection.WaitFor(20s);
    THTTPMessage request;
    request.AddHeader("Range",
        "bytes=" + QByteArray::number(qlonglong(position)) + '-'
            + (Size > 0 ? QByteArray::number(qlonglong(Size - 1)) : QByteArray()));
    constexpr int whole = 200, part = 206;
    // Some servers lead to a place that is open for some hours only. When it has closed, they lead to another.
    if (!client.Get(std::exchange(asksFirst, !asksFirst) ? first : place, request))
        return false;
    const int status = client.Answer().Status;
    if (!(status == part ? TakePart(position) : status == whole && orWhole && TakeWhole(position)))
        return false;
    place = client.Place();
    asksFirst = false;
    return true;
}

bool THTTPDownload::TakePart(int64_t position)
{
    const auto range = ParseContentRange(client.Answer().Header("Content-Range"));
    if (!range || range->First != position || range->Total < Size) // a recording may still grow
        return false;
    if (Size == 0)
        Size = range->Total;
    return true;
}

// What was there before the connection broke comes once more. A server may also answer with all of a file because all
// was asked for, and say that it has parts: then others find their way in it sooner.
bool THTTPDownload::TakeWhole(int64_t position)
{
    const int64_t length = client.Answer().ContentLength().value_or(0);
    const bool mayHaveParts = client.Answer().Header("Accept-Ranges").toLower().startsWith("bytes");
    if (length <= 0 || mayHaveParts || (Size > 0 && (HasParts || length != Size)))
        return false;
    if (Size == 0) { // later others read them on their threads
        Size = length;
        HasParts = false;
    }
    std::vector<char> known(64 << 10);
    for (int64_t at = 0; at < position;) {
        const size_t got =
            Read(std::span(known).first(size_t(std::min<int64_t>(position - at, int64_t(known.size())))));
        if (!got)
            return false;
        at += int64_t(got);
    }
    return true;
}

size_t THTTPDownload::Read(std::span<char> to)
{
    client.Connection.WaitFor(20s);
    return client.Recv(to);
}
