#include "sources/network/HTTPMessage.h"

#include <algorithm>
#include <limits>

namespace {

constexpr qsizetype longestLine = 16 << 10;
constexpr int mostLines = 256;

} // namespace

void THTTPMessage::AddBasicAuthorization(const QByteArray& user, const QByteArray& password, const QByteArray& name)
{
    if (!user.isEmpty())
        AddHeader(name, "Basic " + (user + ':' + password).toBase64());
}

QByteArray THTTPMessage::Build() const
{
    QByteArray text = Method + ' ' + RequestURI + " HTTP/1." + QByteArray::number(MinorVersion) + "\r\n";
    for (const auto& [name, value] : headers)
        text += name + ": " + value + "\r\n";
    return text + "\r\n";
}

// "HTTP/1.1 206 Partial Content", "ICY 200 OK"
std::optional<THTTPMessage> THTTPMessage::Read(TIncomingReader& from)
{
    const auto first = from.ReadLine(longestLine);
    const QList<QByteArray> words = first ? first->split(' ') : QList<QByteArray>();
    if (words.size() < 2 || !(words[0].startsWith("HTTP/1.") || words[0] == "ICY"))
        return {};
    THTTPMessage answer;
    answer.Protocol = words[0];
    answer.Status = words[1].toInt();
    for (int i = 0; i < mostLines; i++) {
        const auto line = from.ReadLine(longestLine);
        if (!line)
            return {};
        if (line->isEmpty())
            return answer;
        if (const qsizetype colon = line->indexOf(':'); colon > 0)
            answer.AddHeader(line->first(colon).trimmed(), line->sliced(colon + 1).trimmed());
    }
    return {};
}

QByteArray THTTPMessage::Header(const QByteArray& name) const
{
    const auto found = std::ranges::find_if(
        headers, [&](const auto& one) { return one.first.compare(name, Qt::CaseInsensitive) == 0; });
    return found == headers.end() ? QByteArray() : found->second;
}

std::optional<int64_t> THTTPMessage::ContentLength() const
{
    bool isNumber = false;
    const qlonglong length = Header("Content-Length").toLongLong(&isNumber);
    return isNumber && length >= 0 ? std::optional<int64_t>(length) : std::nullopt;
}

THTTPBody::THTTPBody(TIncomingReader& from, const THTTPMessage& head)
    : from(from)
    , isInChunks(head.Header("Transfer-Encoding").toLower().contains("chunked"))
    , left(isInChunks ? 0 : head.ContentLength().value_or(std::numeric_limits<int64_t>::max()))
{
}

// https://www.rfc-editor.org/rfc/rfc9112 section 7.1
bool THTTPBody::BeginChunk()
{
    bool isNumber = false;
    const auto line = from.ReadLine(longestLine);
    const qlonglong size = line ? line->split(';').first().trimmed().toLongLong(&isNumber, 16) : 0;
    left = isNumber && size > 0 ? size : 0;
    return left > 0;
}

size_t THTTPBody::Recv(std::span<char> to)
{
    if (isInChunks && left == 0 && !hasEnded)
        hasEnded = !BeginChunk();
    const size_t got = hasEnded ? 0 : from.ReadSome(to.first(size_t(std::min<int64_t>(left, int64_t(to.size())))));
    left -= int64_t(got);
    if (isInChunks && got && left == 0)
        (void)from.ReadLine(longestLine); // the end of the chunk
    return got;
}
