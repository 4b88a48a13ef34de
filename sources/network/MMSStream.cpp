#include "sources/network/MMSStream.h"

#include "platform/graph/Guid.h"

using namespace std::chrono_literals;

namespace {

constexpr uint32_t signature = 0xB00BFACE;
constexpr int usualPort = 1755;
constexpr int64_t longestAnswer = 102'400;
constexpr int mostStrayMessages = 1000; // before the one that is waited for

enum TCommand {
    Connect = 0x01,
    Transport = 0x02,
    RequestFile = 0x05,
    PlaysNow = 0x05, // as an answer
    StartPlaying = 0x07,
    RequestHeader = 0x15,
    Ping = 0x1B,
    EndsHere = 0x1E,
    StreamsChange = 0x21,
    SelectStreams = 0x33,
};

QByteArray Utf16(const QString& text)
{
    QByteArray bytes;
    for (const QChar one : text)
        AppendLittleEndian(bytes, one.unicode(), 2);
    return bytes + QByteArray(2, '\0');
}

} // namespace

std::optional<TMMSMessage> ReadMMSMessage(TIncomingReader& from)
{
    constexpr qsizetype pieceHead = 8, answerHead = 48;
    const QByteArray head = from.Peek(pieceHead).toByteArray();
    const bool isAnswer = LittleEndian(head, 4) == signature;
    const int64_t length = isAnswer ? int64_t(LittleEndian(from.Peek(12), 8)) + 16 : int64_t(LittleEndian(head, 6, 2));
    const bool isPossible = length >= (isAnswer ? answerHead : pieceHead) && length <= longestAnswer;
    if (!isPossible || from.Peek(size_t(length)).size() < length)
        return {};
    const QByteArray bytes = from.Read(length).value_or(QByteArray());
    TMMSMessage message;
    if (!isAnswer) {
        message.Kind = uint8_t(bytes[4]);
        message.Data = bytes.sliced(pieceHead);
        return message;
    }
    message.Command = int(LittleEndian(bytes, 36, 2));
    message.Prefixes[0] = LittleEndian(bytes, 40);
    message.Prefixes[1] = LittleEndian(bytes, 44);
    message.Data = bytes.sliced(answerHead);
    return message.Command ? std::optional(message) : std::nullopt;
}

bool TMMSStream::Send(int command, uint32_t prefix1, uint32_t prefix2, const QByteArray& body)
{
    const uint32_t units = uint32_t(body.size() + 7) / 8;
    QByteArray message;
    for (const uint32_t number : { 1u, signature, units * 8 + 32, FourCC("MMS "), units + 4, sequence++, 0u, 0u,
             units + 2, 0x30000u + uint32_t(command), prefix1, prefix2 })
        AppendLittleEndian(message, number);
    return client.Send(message + body + QByteArray(units * 8 - body.size(), '\0'));
}

// Pings are answered on the way.
std::optional<TMMSMessage> TMMSStream::ReadAnswer()
{
    for (int i = 0; i < mostStrayMessages; i++) {
        auto message = ReadMMSMessage(*reader);
        if (!message || message->Command != Ping)
            return message;
        Send(Ping, 0, 0);
    }
    return {};
}

bool TMMSStream::Introduce()
{
    const QString player = QStringLiteral("\x1C\x03NSPlayer/7.0.0.1956; %1; Host: %2")
                               .arg(GuidText(NewGuid()), QString::fromUtf8(url.Host));
    const QString transport = QStringLiteral("\\\\192.168.0.1\\TCP\\1037").leftJustified(24, QChar(0));
    const QString file = QString::fromUtf8(URLDecode(url.Path.sliced(1)));
    if (!Send(Connect, 0, 0x0004000B, Utf16(player)) || !ReadAnswer())
        return false;
    client.WaitFor(20s);
    return Send(Transport, 0, 0, QByteArray(8, '\0') + Utf16(transport)) && ReadAnswer()
        && Send(RequestFile, 0, 0, QByteArray(8, '\0') + Utf16(file)) && ReadAnswer();
}

bool TMMSStream::ReadHeader()
{
    QByteArray wanted(40, '\0');
    wanted[32] = 2;
    if (!Send(RequestHeader, 1, 0, wanted))
        return false;
    for (QByteArray bytes; bytes.size() <= longestHeader;) {
        const auto message = ReadAnswer();
        if (!message)
            return false;
        if (!message->Command && message->Kind == TMMSMessage::headerKind)
            bytes += message->Data;
        if (bytes.endsWith("\x01\x01"))
            return TakeHeader(bytes);
    }
    return false;
}

// The first stream stands in the head of the command, each other one in six bytes.
bool TMMSStream::Play(const QByteArray& from)
{
    const uint32_t first = uint32_t(about.Streams.begin()->first) << 16 | 0xFFFF;
    QByteArray others(2, '\0');
    for (auto stream = std::next(about.Streams.begin()); stream != about.Streams.end(); ++stream) {
        AppendLittleEndian(others, 0xFFFF, 2);
        AppendLittleEndian(others, uint64_t(stream->first), 2);
        AppendLittleEndian(others, 0, 2);
    }
    QByteArray place = from;
    AppendLittleEndian(place, 0);
    AppendLittleEndian(place, uint64_t(run));
    const bool areChosen =
        run > 4 || (Send(SelectStreams, uint32_t(about.Streams.size()), first, others) && ReadAnswer());
    return areChosen && Send(StartPlaying, 1, first, place);
}

bool TMMSStream::Open()
{
    client.WaitFor(2500ms); // it may be a server of another kind, which waits for more
    if (!client.Connect(url.Host, url.Port ? url.Port : usualPort))
        return false;
    reader.emplace(client);
    sequence = 0;
    return Introduce() && ReadHeader() && Play(QByteArray(8, '\0') + QByteArray(8, '\xFF'));
}

std::optional<QByteArray> TMMSStream::ReadPacket()
{
    for (client.WaitFor(60s);;) {
        const auto message = ReadAnswer();
        if (!message || message->Data.size() > PacketSize + longestAnswer)
            return {};
        if (!message->Command && message->Kind == run)
            return message->Data.size() <= PacketSize ? std::optional(Padded(message->Data)) : std::nullopt;
        const bool isOfOtherRun = message->Command == EndsHere && message->Prefixes[1] != uint32_t(run);
        if (!message->Command || message->Command == PlaysNow || isOfOtherRun)
            continue;
        hasEnded = message->Command == EndsHere || message->Command == StreamsChange;
        return {};
    }
}

bool TMMSStream::SeekToPacket(int64_t packet)
{
    client.WaitFor(20s);
    run = run < 255 ? run + 1 : 5;
    hasEnded = false;
    QByteArray place;
    AppendLittleEndian(place, uint64_t(about.PlayDuration / second * packet / std::max<int64_t>(PacketCount, 1)), 8);
    AppendLittleEndian(place, 0xFFFFFFFF);
    AppendLittleEndian(place, uint64_t(packet));
    return Play(place);
}
