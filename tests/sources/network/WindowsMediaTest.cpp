// Films from small servers of both kinds, beside the same file on the disk.
#include "demux/asf/AsfParser.h"
#include "filterbase/streams/ASyncReaderStream.h"
#include "sources/network/NetworkReader.h"
#include "tests/Media.h"
#include "tests/sources/network/SmallServer.h"

#include <future>

namespace {

QString FilmName()
{
    return Media("film.wmv",
        "-f lavfi -i testsrc=s=160x120:r=10:d=12 -f lavfi -i sine=d=12 -map 0 -map 1 -map 1 -c:v wmv2 -g 20 -b:v 300k "
        "-c:a wmav2 -f asf");
}

struct TFilm {
    TFilm()
    {
        QFile file(FilmName());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        Bytes = file.readAll();
        const qsizetype dataStart = LittleEndian(Bytes, 16) + 50;
        Header = Bytes.first(dataStart);
        PacketSize = LittleEndian(Bytes, Bytes.indexOf("\xA1\xDC\xAB\x8C\x47\xA9") + 92);
        Count = LittleEndian(Header, dataStart - 10);
    }
    QByteArray Packet(int number) const { return Bytes.mid(Header.size() + number * PacketSize, PacketSize); }

    QByteArray Bytes, Header;
    int PacketSize = 0, Count = 0;
};

QByteArray MMSAnswer(int command, uint32_t prefix2 = 0)
{
    QByteArray message;
    for (const uint32_t number :
        { 1u, 0xB00BFACEu, 40u, 0x20534D4Du, 5u, 0u, 0u, 0u, 3u, 0x40000u + uint32_t(command), 0u, prefix2, 0u, 0u })
        AppendLittleEndian(message, number);
    return message;
}

QByteArray MMSPiece(int kind, int flags, const QByteArray& data)
{
    QByteArray piece(4, '\0');
    piece += char(kind);
    piece += char(flags);
    AppendLittleEndian(piece, uint64_t(data.size() + 8), 2);
    return piece + data;
}

void SpeakMMS(const SmallConnection& client)
{
    const TFilm film;
    int next = film.Count, run = 0;
    for (;;) {
        if (next < film.Count && !client.HasMore()) {
            if (!client.Send(MMSPiece(run, 0, film.Packet(next++))))
                return;
            if (next == film.Count)
                client.Send(MMSAnswer(0x1E, uint32_t(run)));
            continue;
        }
        const QByteArray head = client.Read(16);
        if (head.size() < 16)
            return;
        const QByteArray rest = client.Read(int(LittleEndian(head, 8)));
        switch (LittleEndian(rest, 20, 2)) {
        case 0x01:
            client.Send(MMSAnswer(0x01));
            break;
        case 0x18:
            client.Send(MMSAnswer(0x15));
            break;
        case 0x02:
            client.Send(MMSAnswer(0x1B) + MMSAnswer(0x02));
            break;
        case 0x05:
            client.Send(MMSAnswer(0x06));
            break;
        case 0x15: {
            const qsizetype half = film.Header.size() / 2;
            client.Send(MMSAnswer(0x11) + MMSPiece(2, 4, film.Header.first(half))
                + MMSPiece(2, 0x0C, film.Header.sliced(half)));
            break;
        }
        case 0x33:
            client.Send(MMSAnswer(0x21));
            break;
        case 0x07: {
            const uint32_t packet = LittleEndian(rest, 32 + 12);
            next = packet == UINT32_MAX ? 0 : int(packet);
            run = int(LittleEndian(rest, 32 + 20, 1));
            client.Send(MMSAnswer(0x05));
            break;
        }
        }
    }
}

QByteArray Chunk(char type, QByteArray data)
{
    QByteArray chunk = QByteArray("$") + type;
    AppendLittleEndian(chunk, uint64_t(data.size() + 8), 2);
    chunk += QByteArray(6, '\0');
    AppendLittleEndian(chunk, uint64_t(data.size() + 8), 2);
    return chunk + data;
}

void SpeakHTTP(const SmallConnection& client)
{
    const TFilm film;
    const QByteArray request = client.ReadHead();
    if (request.contains("Host: films.example") && !request.startsWith("GET http://films.example/film "))
        return; // a proxy has to be told the whole address
    client.Send("HTTP/1.0 200 OK\r\nContent-Type: application/x-mms-framed\r\nPragma: features=\"broadcast\"\r\n\r\n");
    client.Send(Chunk('H', film.Header));
    if (!request.contains("xPlayStrm=1") || !request.contains("stream-switch-count=2"))
        return;
    for (int i = 0; i < film.Count; i++) {
        QByteArray packet = film.Packet(i);
        while (packet.endsWith('\0'))
            packet.chop(1);
        client.Send(Chunk('D', packet));
    }
}

// What the parser makes of it from one place on.
QByteArrayList PicturesFrom(TDemuxContext& film, Time target, int count)
{
    if (target > 0)
        film.Seek(target);
    QByteArrayList pictures;
    while (pictures.size() < count) {
        const auto packet = film.NextPacket(film.VideoQueue);
        if (!packet)
            break;
        pictures += packet->Data;
        film.AudioQueue.Clear();
    }
    return pictures;
}

} // namespace

TEST(WindowsMedia, OfAnyServerIsThatOfTheFile)
{
    SmallServer mms(SpeakMMS), http(SpeakHTTP);
    for (const QString& address : { mms.Address("mmst", "dir/film.wmv"), http.Address("http", "film"),
             http.Address("http_proxy", "http://films.example/film") }) {
        TDemuxContext file(std::make_unique<TMemorySource>(TFilm().Bytes));
        ASSERT_TRUE(file.Open(ProbeAsfParser));
        const auto reader = std::make_shared<TNetworkReader>();
        ASSERT_EQ(reader->Load(address), S_OK) << address.toStdString();
        TDemuxContext film(std::make_unique<TASyncReaderStream>(Query<IAsyncReader>(OutputsOf(*reader).front())));
        ASSERT_TRUE(film.Open(ProbeAsfParser));
        EXPECT_EQ(PicturesFrom(film, 0, 30), PicturesFrom(file, 0, 30));
        if (address.startsWith("http")) {
            EXPECT_EQ(film.Duration, 0);            // it is a broadcast
            EXPECT_EQ(film.AudioTracks.size(), 1u); // the server was asked for one of two
            continue;
        }
        EXPECT_NEAR(double(film.Duration), double(file.Duration), double(second) / 5);
        for (const Time target : { 9 * second, 3 * second })
            EXPECT_EQ(PicturesFrom(film, target, 30), PicturesFrom(file, target, 30));
        EXPECT_EQ(PicturesFrom(film, 11 * second, 1000).size(), PicturesFrom(file, 11 * second, 1000).size());
    }
}

TEST(WindowsMedia, ARecordingOverHTTPIsLeftToWhoSeeksInIt)
{
    SmallServer http(SpeakHTTP);
    EXPECT_NE(std::make_shared<TNetworkReader>()->Load(http.Address("mmsh", "film")), S_OK);
}

// Whoever stops the film or goes elsewhere in it doesn't wait for a server that is silent.
TEST(WindowsMedia, AReadThatIsCalledOffGoesOnLater)
{
    std::promise<void> isCalledOff;
    const auto speak = [waits = isCalledOff.get_future().share()](const SmallConnection& client) {
        const TFilm film;
        const bool isLast = client.ReadHead().contains("xPlayStrm=1");
        const QByteArray first = Chunk('D', film.Packet(0));
        client.Send("HTTP/1.0 200 OK\r\n\r\n" + Chunk('H', film.Header) + first.first(100));
        if (isLast)
            waits.wait_for(std::chrono::seconds(60));
        client.Send(first.sliced(100) + Chunk('D', film.Packet(1)));
    };
    SmallServer server(speak);
    const auto reader = std::make_shared<TNetworkReader>();
    ASSERT_EQ(reader->Load(server.Address("http", "film")), S_OK);
    const auto bytes = Query<IAsyncReader>(OutputsOf(*reader).front());
    const TFilm film;
    QByteArray packets(2 * film.PacketSize, '\0');
    const auto read = [&] {
        size_t actual = 0;
        return bytes->SyncRead(film.Header.size(), std::as_writable_bytes(std::span(packets)), actual);
    };
    auto begun = std::async(std::launch::async, read);
    EXPECT_EQ(begun.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
    bytes->BeginFlush();
    EXPECT_EQ(begun.wait_for(std::chrono::seconds(20)), std::future_status::ready);
    EXPECT_TRUE(Failed(begun.get()));
    bytes->EndFlush();
    isCalledOff.set_value();
    EXPECT_EQ(read(), S_OK);
    EXPECT_EQ(packets, film.Packet(0) + film.Packet(1));
    EXPECT_EQ(read(), S_OK); // it was kept
}

// Its clock begins anew then.
TEST(WindowsMedia, AStationThatBreaksOffGoesOn)
{
    const TFilm film;
    QByteArray header = film.Header;
    header.replace(header.indexOf("\xA1\xDC\xAB\x8C\x47\xA9") + 64, 8, QByteArray(8, '\0')); // its length
    SmallServer server([&](const SmallConnection& client) {
        const bool plays = client.ReadHead().contains("xPlayStrm=1");
        client.Send("HTTP/1.0 200 OK\r\n\r\n" + Chunk('H', header));
        for (int i = 0; plays && i < film.Count; i++)
            client.Send(Chunk('D', film.Packet(i)));
    });
    const auto reader = std::make_shared<TNetworkReader>();
    ASSERT_EQ(reader->Load(server.Address("http", "live")), S_OK);
    TDemuxContext station(std::make_unique<TASyncReaderStream>(Query<IAsyncReader>(OutputsOf(*reader).front())));
    ASSERT_TRUE(station.Open(ProbeAsfParser));
    constexpr size_t pictures = 200; // 120 come over each connection
    std::vector<Time> times;
    while (times.size() < pictures) {
        times.push_back(station.NextPacket(station.VideoQueue).value().Start.value());
        station.AudioQueue.Clear();
    }
    EXPECT_TRUE(std::ranges::is_sorted(times));
    EXPECT_NEAR(double(times.back()), double(pictures * second / 10), double(second));
}

TEST(WindowsMedia, ServerOfTheTestsIsOneForOthersToo)
{
    SmallServer mms(SpeakMMS);
    const QString hashes = "ffmpeg -v error -i '%1' -map 0:v -c copy -f framemd5 - | grep -v '#' | cut -d, -f6";
    EXPECT_EQ(Shell(hashes.arg(mms.Address("mmst", "film.wmv"))), Shell(hashes.arg(FilmName())));
}
