#include "tests/sources/network/ExerciseAnswers.h"

#include "sources/network/ASFHTTPStream.h"
#include "sources/network/BlockDownload.h"
#include "sources/network/HTTPDownload.h"
#include "sources/network/MMSStream.h"
#include "sources/network/MP3Frames.h"
#include "sources/network/StationTitles.h"

namespace {

void Drain(IIncoming& from)
{
    char piece[300];
    while (from.Recv(piece)) { }
}

void ReadHTTP(TIncomingReader& from)
{
    const auto head = THTTPMessage::Read(from);
    if (!head)
        return;
    ParseContentRange(head->Header("Content-Range"));
    FollowRedirect(*ParseURL("http://me:pass@host/dir/file"), head->Header("Location"));
    THTTPBody body(from, *head);
    TStationTitles sound(body, head->Header("icy-metaint").toInt(), [](const QString&) {});
    Drain(sound);
}

// Takes what it is given for the head of a file.
class THeaderReader : public TNetworkSource {
public:
    using TNetworkSource::TakeHeader;
    bool Open() override { return false; }
    std::optional<QByteArray> ReadPacket() override { return {}; }

private:
    TTcpConnection& Connection() override { return client; }
    TTcpConnection client;
};

} // namespace

void ExerciseAnswer(const QByteArray& kind, const QByteArray& bytes)
{
    TIncomingMemory memory(bytes, 7);
    TIncomingReader from(memory);
    if (kind == "http") {
        ReadHTTP(from);
    } else if (kind == "icy") {
        TStationTitles sound(memory, 100, [](const QString&) {});
        Drain(sound);
    } else if (kind == "mms") {
        while (const auto message = ReadMMSMessage(from))
            THeaderReader().TakeHeader(message->Data);
    } else if (kind == "asfchunks") {
        while (const auto chunk = ReadASFChunk(from))
            THeaderReader().TakeHeader(chunk->Bytes);
    } else if (kind == "vtl2") {
        while (const auto length = ReadBlockAnswer(from, 512 << 10))
            from.Skip(*length);
    } else if (kind == "mp3frames") {
        TMP3Frames frames;
        frames.Add(bytes);
        TMP3Sound sound;
        for (int samples = 0; !frames.Next(sound, samples).isEmpty();) { }
    } else if (kind == "address") {
        if (const auto url = ParseURL(bytes))
            FollowRedirect(*url, url->Path);
    }
}
