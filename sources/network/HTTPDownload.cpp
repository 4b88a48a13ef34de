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
    if (!client.Get(url, request) || client.Answer().Status != 206)
        return false;
    const auto range = ParseContentRange(client.Answer().Header("Content-Range"));
    if (!range || range->First != position || (Size > 0 && range->Total != Size))
        return false;
    Size = range->Total;
    url = client.Place();
    return true;
}

size_t THTTPDownload::Read(std::span<char> to)
{
    client.Connection.WaitFor(20s);
    return client.Recv(to);
}
