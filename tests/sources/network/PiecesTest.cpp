#include "platform/filters/AddressReader.h"
#include "platform/filters/Container.h"
#include "platform/filters/PieceReader.h"
#include "platform/filters/SoundNames.h"
#include "platform/filters/Splitter.h"
#include "platform/text/Files.h"
#include "tests/Media.h"
#include "tests/filters/Tools.h"
#include "tests/sources/network/SmallServer.h"

#include <QRegularExpression>

namespace {

// `failing`: the name of a file whose first request is refused. The second one gets a web page, the third half of it.
SmallServer::Answer FolderServer(const QString& folder, const char* failing = nullptr)
{
    return [=, requests = std::make_shared<std::atomic<int>>()](const SmallConnection& client) {
        static const QRegularExpression request("^GET /(\\S+) .*?(?:Range: bytes=(\\d+)-(\\d*)|$)",
            QRegularExpression::DotMatchesEverythingOption | QRegularExpression::CaseInsensitiveOption);
        const auto asked = request.match(QString::fromLatin1(client.ReadHead()));
        if (asked.captured(1) == "moved.m3u8") {
            client.Send("HTTP/1.0 302 Found\r\nLocation: /apart/list.m3u8\r\n\r\n");
            return;
        }
        QFile file(folder + '/' + asked.captured(1));
        if (!file.open(QIODevice::ReadOnly)) {
            client.Send("HTTP/1.0 404 Not Found\r\n\r\n");
            return;
        }
        const QByteArray bytes = file.readAll();
        const qsizetype from = asked.captured(2).toLongLong();
        const QByteArray size = QByteArray::number(bytes.size());
        const int attempt = failing && asked.captured(1).endsWith(failing) ? ++*requests : 4;
        if (attempt == 2) {
            client.Send("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n<!DOCTYPE html><html>Log in</html>");
            return;
        }
        if (attempt == 1) {
            client.Send("HTTP/1.0 503 Service Unavailable\r\n\r\n");
            return;
        }
        client.Send("HTTP/1.1 206 Partial Content\r\nContent-Range: bytes " + QByteArray::number(from) + '-'
            + QByteArray::number(bytes.size() - 1) + '/' + size
            + "\r\nContent-Length: " + QByteArray::number(bytes.size() - from) + "\r\n\r\n"
            + bytes.sliced(from, (bytes.size() - from) / (attempt == 3 ? 2 : 1)));
    };
}

const QString film = " -f lavfi -i testsrc2=s=64x48:r=25:d=12 -f lavfi -i sine=d=12 -map 0:v -map 1:a -g 50 -c:v "
                     "libx264 -bf 0 -c:a aac -f hls -hls_time 2 -hls_playlist_type vod -hls_segment_type fmp4 ";

const QString asideSound = "-var_stream_map 'v:0,agroup:a a:0,agroup:a' -master_pl_name list.m3u8";

struct Film {
    Film(const SmallServer& server, const char* list)
    {
        const auto address = std::make_shared<AddressReader>();
        Result result = address->Load(server.Address("http", list));
        container = Container::Open({ address, dynamic_cast<IAsyncReader*>(address->Pins()[0]) }, {}, result);
        for (const AVStream* stream : container ? container->Streams() : std::span<AVStream* const>())
            streams.emplace(stream->codecpar->codec_type, stream->index);
        if (container)
            container->Select({ streams[AVMEDIA_TYPE_VIDEO], streams[AVMEDIA_TYPE_AUDIO] });
    }
    std::unique_ptr<Container> container;
    std::map<AVMediaType, int> streams;
};

} // namespace

// Twelve seconds with a key frame and a piece every two.
TEST(Pieces, AreSoughtInWhateverListNamesThem)
{
    Media("apart/list.m3u8", film);
    Media("ranges/list.m3u8", film + "-hls_flags single_file");
    Shell("sed -i 's/@[0-9]*$//; 0,/BYTERANGE:[0-9]*$/s//&@'$(sed -n 's/.*MAP.*\"\\([0-9]*\\)@0\"/\\1/p' '" + Folder()
        + "/ranges/list.m3u8')'/' '" + Folder() + "/ranges/list.m3u8'"); // each range begins where the last one ended
    Media("sound/list%v.m3u8", film + asideSound);

    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    Media("pictures/list.m3u8",
        film + "-hls_segment_type mpegts -hls_segment_filename '" + Folder() + "/pictures/%d.jpg'");

    // Three groups have the same sound, and there are subtitles.
    QByteArray shared = "#EXTM3U\n#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID=\"lines\",NAME=\"Lines\",URI=\"lines.m3u8\"\n";
    for (const char group : { 'a', 'b', 'c' })
        shared += QByteArray("#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID=\"") + group + "\",NAME=\"Sound\",URI=\"list1.m3u8\"\n";
    shared += "#EXT-X-STREAM-INF:BANDWIDTH=99999,AUDIO=\"a\",SUBTITLES=\"lines\"\nlist0.m3u8\n";
    const QByteArray lines = "#EXTM3U\n#EXT-X-TARGETDURATION:12\n#EXTINF:12,\nlines.vtt\n#EXT-X-ENDLIST\n";
    ASSERT_TRUE(WriteFile(Folder() + "/sound/shared.m3u8", shared) && WriteFile(Folder() + "/sound/lines.m3u8", lines)
        && WriteFile(Folder() + "/sound/lines.vtt", "WEBVTT\n\n00:03.000 --> 00:04.000\nLine\n"));

    const SmallServer server(FolderServer(Folder()));
    for (const char* list : { "apart/list.m3u8", "moved.m3u8", "ranges/list.m3u8", "sound/list.m3u8",
             "sound/shared.m3u8", "broadcast/list.m3u8", "pictures/list.m3u8" }) {
        SCOPED_TRACE(list);
        auto [container, streams] = Film(server, list);
        ASSERT_TRUE(container);
        for (const auto& [wanted, reached] : { std::pair(9, 8), std::pair(3, 2), std::pair(0, 0) }) {
            const auto at = container->Seek(wanted * second);
            ASSERT_TRUE(at);
            EXPECT_NEAR(double(*at) / second, reached, 0.1);
            std::map<int, int> packets;
            while (const PacketPtr packet = container->Read())
                packets[packet->stream_index] += container->TimeOf(*packet) >= *at;
            EXPECT_NEAR(packets[streams[AVMEDIA_TYPE_VIDEO]], (12 - reached) * 25, 1);
            EXPECT_NEAR(packets[streams[AVMEDIA_TYPE_AUDIO]], (12 - reached) * 44100 / 1024, 3);
        }
    }
}

// The first request for the fourth piece fails, and the second breaks off in the middle.
TEST(Pieces, AllComeFromAServerThatFailsNowAndThen)
{
    Media("apart/list.m3u8", film);
    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    Media("dash/list.mpd",
        QString(film).replace(
            "-f hls -hls_time 2 -hls_playlist_type vod -hls_segment_type fmp4", "-f dash -seg_duration 2"));
    for (const auto& [list, piece] : { std::pair("apart/list.m3u8", "list3.m4s"),
             std::pair("broadcast/list.m3u8", "list3.ts"), std::pair("dash/list.mpd", "chunk-stream0-00004.m4s") }) {
        SCOPED_TRACE(list);
        const SmallServer server(FolderServer(Folder(), piece));
        auto [container, streams] = Film(server, list);
        ASSERT_TRUE(container);
        std::map<int, int> packets;
        while (const PacketPtr packet = container->Read())
            packets[packet->stream_index]++;
        EXPECT_FALSE(container->HasLostServer());
        EXPECT_EQ(packets[streams[AVMEDIA_TYPE_VIDEO]], 12 * 25);
        EXPECT_NEAR(packets[streams[AVMEDIA_TYPE_AUDIO]], 12 * 44100 / 1024, 3);
    }
}

// As in recordings of broadcasts: the first picture is shown 1.8 seconds after the sound beside it.
TEST(Pieces, HaveTheirLengthThoughThePicturesBeginLate)
{
    Media("late/list.m3u8",
        "-f lavfi -i testsrc2=s=64x48:d=4 -f lavfi -i sine=d=4 -c:v libx264 -bf 0 -c:a aac -f hls -hls_time 4");
    QFile piece(Folder() + "/late/list0.ts");
    ASSERT_TRUE(piece.open(QIODevice::ReadWrite));
    QByteArray bytes = piece.readAll();
    for (qsizetype at = 0; (at = bytes.indexOf(QByteArrayView("\0\0\1\xE0", 4), at)) >= 0; at++)
        bytes[at + 11] = char(bytes[at + 11] + 10); // bits 15 to 21 of a time in 1/90000 s
    piece.seek(0);
    piece.write(bytes);
    piece.close();
    const SmallServer server(FolderServer(Folder()));
    EXPECT_EQ(Film(server, "late/list.m3u8").container->Duration(), 4 * second);
}

TEST(Pieces, OfADashFilmHaveSubtitlesBesideThem)
{
    const QString list = Media("lines/list.mpd", "-f lavfi -i testsrc2=s=64x48:d=4 -c:v libx264 -f dash");
    ASSERT_TRUE(WriteFile(Folder() + "/lines/lines.vtt", "WEBVTT\n\n00:01.000 --> 00:02.000\nLine\n"));
    Shell("sed -i 's|</Period>|<AdaptationSet contentType=\"text\" mimeType=\"text/vtt\"><Representation id=\"lines\" "
          "bandwidth=\"99\"><BaseURL>lines.vtt</BaseURL></Representation></AdaptationSet>&|' '"
        + list + "'");
    const SmallServer server(FolderServer(Folder()));
    EXPECT_TRUE(Film(server, "lines/list.mpd").streams.contains(AVMEDIA_TYPE_SUBTITLE));
}

TEST(Pieces, OfADashFilmMayComeInChunksLikeItsList)
{
    Media("chunks/list.mpd", "-f lavfi -i sine=d=4 -c:a aac -f dash");
    const SmallServer server([](const SmallConnection& client) {
        QFile file(Folder() + QString::fromLatin1(client.ReadHead().split(' ').value(1)));
        if (file.open(QIODevice::ReadOnly))
            client.Send("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\nConnection: close\r\n\r\n"
                + QByteArray::number(file.size(), 16) + "\r\n" + file.readAll() + "\r\n0\r\n\r\n");
    });
    const Film dash(server, "chunks/list.mpd");
    ASSERT_TRUE(dash.container);
    while (dash.container->Read()) { }
    EXPECT_FALSE(dash.container->HasLostServer());
}

// Many services allow one connection.
TEST(Pieces, AreFoundByAListThatIsAskedForOnce)
{
    Media("once/list.m3u8", "-f lavfi -i sine=d=4 -c:a aac -f hls");
    std::atomic<int> requests = 0;
    const SmallServer server([&, folder = FolderServer(Folder())](const SmallConnection& client) {
        QFile list(Folder() + "/once/list.m3u8");
        if (requests++ || !list.open(QIODevice::ReadOnly))
            return folder(client);
        client.ReadHead();
        client.Send("HTTP/1.1 200 OK\r\nAccept-Ranges: bytes\r\nContent-Length: " + QByteArray::number(list.size())
            + "\r\n\r\n" + list.read(4));
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        client.Send(list.readAll());
    });
    EXPECT_TRUE(Film(server, "once/list.m3u8").container);
    EXPECT_EQ(requests, 2); // with that for its piece
}

TEST(Pieces, OfADashFilmComeAgainAfterAnInterruptionAndAfterItsEnd)
{
    Media("dash/list.mpd", "-f lavfi -i testsrc2=s=64x48:d=12 -g 50 -c:v libx264 -f dash -seg_duration 2");
    const SmallServer server(FolderServer(Folder()));
    const auto address = std::make_shared<AddressReader>();
    Result result = address->Load(server.Address("http", "dash/list.mpd"));
    const std::shared_ptr<IAsyncReader> reader(address, dynamic_cast<IAsyncReader*>(address->Pins()[0]));
    const auto container = Container::Open(reader, {}, result);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    reader->BeginFlush();
    while (container->Read()) { }
    reader->EndFlush();
    for (int i = 0; i < 2; i++) {
        EXPECT_TRUE(container->Seek(0));
        int pictures = 0;
        while (container->Read())
            pictures++;
        EXPECT_EQ(pictures, 12 * 25);
    }
}

TEST(Pieces, ThatAlwaysFailArePassedOver)
{
    Media("apart/list.m3u8", film);
    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    Media("sound/list%v.m3u8", film + asideSound);
    constexpr bool breaksOff = true;
    for (const auto& [list, piece, how] : { std::tuple("apart/list.m3u8", "/apart/list3.m4s", !breaksOff),
             std::tuple("sound/list.m3u8", "3.m4s", !breaksOff), // of both
             std::tuple("broadcast/list.m3u8", "/broadcast/list3.ts", !breaksOff),
             std::tuple("broadcast/list.m3u8", "/broadcast/list3.ts", breaksOff) }) {
        SCOPED_TRACE(piece);
        const SmallServer server([&](const SmallConnection& client) {
            const QByteArray name = client.ReadHead().split(' ').value(1);
            const QByteArray bytes = ReadFile(Folder() + QString::fromLatin1(name)).value_or("");
            const QByteArray head =
                "HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(bytes.size()) + "\r\n\r\n";
            client.Send(!name.endsWith(piece) ? head + bytes
                    : how == breaksOff        ? head + bytes.first(bytes.size() / 2)
                                              : "HTTP/1.0 500 Internal Server Error\r\n\r\n");
        });
        auto [container, streams] = Film(server, list);
        ASSERT_TRUE(container);
        for (const bool isSought : { false, true }) {
            if (isSought)
                (void)container->Seek(0);
            std::map<int, Time> last;
            while (const PacketPtr packet = container->Read())
                last[packet->stream_index] = container->TimeOf(*packet);
            EXPECT_FALSE(container->HasLostServer());
            const Time end = last[streams[AVMEDIA_TYPE_VIDEO]];
            EXPECT_NEAR(double(end) / second, 12, 0.2);
            EXPECT_NEAR(double(last[streams[AVMEDIA_TYPE_AUDIO]] - end) / second, 0, 0.2);
            EXPECT_NEAR(double(container->LeftOutBefore(end)) / second, how == breaksOff ? 0.5 : 2, 0.6);
        }
    }
}

// The film doesn't wait for their time, and its clock is right behind them.
TEST(Pieces, ThatAreMissingCountInThePosition)
{
    Media("missing/list.m3u8", film + "-hls_segment_type mpegts");
    QFile::remove(Folder() + "/missing/list3.ts");
    const SmallServer server(FolderServer(Folder()));
    const auto address = std::make_shared<AddressReader>();
    const auto splitter = std::make_shared<Splitter>();
    const auto pictures = std::make_shared<Recorder>(MEDIATYPE_Video, true);
    RegisterMachineFilters();
    FilterGraph graph;
    (void)graph.Add(address, "Address");
    (void)graph.Add(splitter, "Splitter");
    (void)graph.Add(pictures, "Pictures");
    ASSERT_EQ(address->Load(server.Address("http", "missing/list.m3u8")), S_OK);
    ASSERT_EQ(graph.ConnectDirect(dynamic_cast<OutputPin&>(*address->Pins()[0]), splitter->Input()), S_OK);
    ASSERT_EQ(graph.Render(dynamic_cast<OutputPin&>(*splitter->Pins()[1])), S_OK);

    SetTestTime(MachineTime(), 4);
    (void)graph.Run();
    for (int i = 0; i < 4000 && pictures->Count() < 200; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_NEAR(double(graph.Position()) / second, 10, 0.5);
    EXPECT_TRUE(WaitForEvent(graph, EC_COMPLETE));
    EndTestTime();
    EXPECT_EQ(pictures->Count(), 250u);
}

// Half of the fourth piece comes, and then the server is away for a moment.
TEST(Pieces, ThatHaveComeAreNotFetchedAgainAfterABreak)
{
    Media("break/list%v.m3u8",
        "-f lavfi -i testsrc2=s=64x48:d=12 -f lavfi -i testsrc2=s=128x96:d=12 -map 0 -map 1 -g 50 -b:v:0 50k "
        "-b:v:1 900k -c:v libx264 -f hls -hls_time 2 -hls_playlist_type vod -var_stream_map 'v:0 v:1' "
        "-master_pl_name list.m3u8");
    std::mutex lock;
    std::map<QByteArray, int> requests; // guarded by lock
    const SmallServer server([&](const SmallConnection& client) {
        const QByteArray name = client.ReadHead().split(' ').value(1);
        const QByteArray bytes = ReadFile(Folder() + "/break" + QString::fromLatin1(name)).value_or("");
        int request = 0;
        {
            const std::lock_guard hold(lock);
            request = name == "/list13.ts" ? ++requests[name] : ++requests[name] + 2;
        }
        const QByteArray length = "\r\nContent-Length: " + QByteArray::number(bytes.size()) + "\r\n\r\n";
        client.Send(request == 2 ? "HTTP/1.0 503 Service Unavailable\r\n\r\n"
                                 : "HTTP/1.0 200 OK" + length + bytes.first(bytes.size() / (request == 1 ? 2 : 1)));
    });
    const Film film(server, "list.m3u8");
    ASSERT_TRUE(film.container);
    film.container->Select({ 1 });
    int pictures = 0;
    while (const PacketPtr packet = film.container->Read())
        pictures += packet->stream_index == 1;
    EXPECT_EQ(pictures, 12 * 25);
    EXPECT_GT(requests["/list13.ts"], 2);
    EXPECT_EQ(requests["/list10.ts"], 1);
}

// Half of the fourth piece comes, and then nothing for longer than a connection may be silent.
TEST(Pieces, GoOnWhereASilentConnectionLeftThem)
{
    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    std::atomic<int> requests { 0 };
    const SmallServer server([&](const SmallConnection& client) {
        for (QByteArray head = client.ReadHead(); !head.isEmpty(); head = client.ReadHead()) {
            const QByteArray name = head.split(' ').value(1);
            const QByteArray bytes = ReadFile(Folder() + "/broadcast" + QString::fromLatin1(name)).value_or("");
            const qsizetype from = head.mid(head.indexOf("Range: bytes=") + 13).split('-').first().toLongLong();
            const QByteArray size = QByteArray::number(bytes.size());
            client.Send("HTTP/1.1 206 Partial Content\r\nContent-Length: " + QByteArray::number(bytes.size() - from)
                + "\r\nContent-Range: bytes " + QByteArray::number(from) + '-' + QByteArray::number(bytes.size() - 1)
                + '/' + size + "\r\n\r\n");
            const bool rests = name == "/list3.ts" && requests++ == 0;
            const qsizetype half = rests ? bytes.size() / 2 : from;
            client.Send(bytes.sliced(from, half - from));
            std::this_thread::sleep_for(std::chrono::seconds(rests ? 10 : 0));
            if (!client.Send(bytes.sliced(half)))
                return;
        }
    });
    auto [container, streams] = Film(server, "list.m3u8");
    ASSERT_TRUE(container);
    std::map<int, int> packets;
    while (const PacketPtr packet = container->Read())
        packets[packet->stream_index]++;
    EXPECT_EQ(packets[streams[AVMEDIA_TYPE_VIDEO]], 12 * 25);
    EXPECT_NEAR(packets[streams[AVMEDIA_TYPE_AUDIO]], 12 * 44100 / 1024, 3);
}

// A channel's list names three pieces at first, then its line breaks off, and then it names all.
TEST(Pieces, OfAChannelGoOnAfterAListThatNeverCame)
{
    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    std::atomic<int> requests { 0 };
    const SmallServer server([&](const SmallConnection& client) {
        const QByteArray name = client.ReadHead().split(' ').value(1);
        QByteArray bytes = ReadFile(Folder() + "/broadcast" + QString::fromLatin1(name)).value_or("");
        const int request = name == "/list.m3u8" ? ++requests : 0;
        bytes.replace("#EXT-X-PLAYLIST-TYPE:VOD\n", "");
        if (request == 1 || request == 2)
            bytes.truncate(request == 1 ? bytes.indexOf("list2.ts") + 9 : 0);
        client.Send("HTTP/1.0 200 OK\r\n\r\n" + bytes);
    });
    auto [container, streams] = Film(server, "list.m3u8");
    ASSERT_TRUE(container);
    int pictures = 0;
    while (const PacketPtr packet = container->Read())
        pictures += packet->stream_index == streams[AVMEDIA_TYPE_VIDEO];
    EXPECT_EQ(pictures, 12 * 25);
}

TEST(Pieces, OfOtherServersGetNoCookieOfTheList)
{
    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    std::mutex lock;
    std::map<QByteArray, bool> hadCookie; // by piece
    std::atomic<int> port { 0 };
    const SmallServer server([&](const SmallConnection& client) {
        const QByteArray head = client.ReadHead(), name = head.split(' ').value(1);
        {
            const std::lock_guard hold(lock);
            hadCookie[name] = head.contains("Cookie: secret=1");
        }
        QByteArray bytes = ReadFile(Folder() + "/broadcast" + QString::fromLatin1(name)).value_or("");
        if (name == "/list.m3u8")
            bytes.replace("\nlist3", "\nhttp://localhost:" + QByteArray::number(port) + "/list3");
        client.Send("HTTP/1.0 200 OK\r\n" + QByteArray(name == "/list.m3u8" ? "Set-Cookie: secret=1; path=/\r\n" : "")
            + "\r\n" + bytes);
    });
    port = server.Port;
    const Film film(server, "list.m3u8");
    ASSERT_TRUE(film.container);
    while (film.container->Read()) { }
    EXPECT_TRUE(hadCookie["/list2.ts"]);
    EXPECT_FALSE(hadCookie["/list3.ts"]);
    EXPECT_TRUE(hadCookie["/list4.ts"]);
}

TEST(Pieces, PlayInTheBestQualityThatTheConnectionCarries)
{
    Media("qualities/list%v.m3u8",
        QString("-f lavfi -i testsrc2=s=64x48:d=2 -f lavfi -i testsrc2=s=128x96:d=2 -f lavfi -i sine=d=2 -map 0 -map 2 "
                "-map 1 -map 2 -c:v libx264 -c:a aac -b:v:0 50k -b:v:1 900k -f hls -hls_playlist_type vod "
                "-var_stream_map 'v:0,a:0 v:1,a:1' -master_pl_name list.m3u8"));
    const SmallServer server(FolderServer(Folder()));
    const Film film(server, "qualities/list.m3u8");
    ASSERT_TRUE(film.container);
    const Qualities qualities = film.container->OfferedQualities(); // of the streams 0, 1 and 2, 3
    EXPECT_EQ(qualities.Best(), 2);
    EXPECT_EQ(qualities.NameOf(2).toStdString(), "128 × 96");
    EXPECT_EQ(qualities.SoundWith(2, 3), 3);
    EXPECT_EQ(qualities.SoundWith(0, 3), 1);

    // How long each second of the film keeps one waiting.
    constexpr Time weak = 2 * second, good = second / 10;
    const std::vector<Time> readWhenItWasOpened(9, 0);
    const auto with = [](std::vector<Time> waits, size_t count, Time wait) {
        waits.insert(waits.end(), count, wait);
        return waits;
    };
    const struct {
        const char* What;
        std::vector<Time> Waits;
        int Best;
    } lines[] = {
        { "a weak line", with(readWhenItWasOpened, 6, weak), 0 },
        { "it stays weak", with({}, 6, weak), 0 },
        { "a good one", with({}, 12, good), 2 },
        { "the server was away", with(with({ good }, 1, 40 * second), 12, good), 2 },
    };
    for (const auto& line : lines) {
        Carriage carriage;
        carriage.Begin(qualities.BitRateOf(2), false);
        Time media = 0;
        for (const Time wait : line.Waits)
            carriage.Note(media += second, wait);
        EXPECT_EQ(qualities.Best(), line.Best) << line.What;
    }
}

TEST(Pieces, NameTheirSoundTracks)
{
    Media("languages/list.mpd",
        "-f lavfi -i testsrc2=s=64x48:d=2 -f lavfi -i sine=d=2 -map 0 -map 1 -map 1 -map 1 -c:v libx264 -c:a aac "
        "-b:a:0 64k -b:a:1 64k -b:a:2 128k -metadata:s:a:0 language=kor -metadata:s:a:1 language=eng "
        "-metadata:s:a:2 language=eng -f dash -adaptation_sets 'id=0,streams=0 id=1,streams=1 id=2,streams=2,3'");
    const SmallServer server(FolderServer(Folder()));
    const Film film(server, "languages/list.mpd");
    ASSERT_TRUE(film.container);
    const auto streams = film.container->Streams().subspan(1);
    const QStringList names = SoundNames({ streams.begin(), streams.end() });
    const QString name = SoundName("AAC", 44100, 1);
    EXPECT_EQ(names, QStringList({ name, name + ", 64 kbit/s", name + ", 128 kbit/s" }));
}

// Its first piece comes once more before the fourth. Then the film's own times lead ahead.
TEST(Pieces, GoOnWithoutAPauseBehindAnAdvertisement)
{
    Media("between/list.m3u8", film);
    Media("betweens/list%v.m3u8", film + asideSound);
    Media("aired/list.m3u8", film + "-hls_segment_type mpegts");
    for (const char* name : { "between/list", "betweens/list0", "betweens/list1", "aired/list" }) {
        QByteArray list = ReadFile(Folder() + '/' + name + ".m3u8").value_or("");
        const auto piece = [&](int number) {
            qsizetype at = 0;
            for (int i = 0; i <= number; i++)
                at = list.indexOf("#EXTINF", at + 1);
            return at;
        };
        const QByteArray cut = "#EXT-X-DISCONTINUITY\n";
        list.insert(piece(3), cut + list.sliced(piece(0), piece(1) - piece(0)) + cut);
        ASSERT_TRUE(WriteFile(Folder() + '/' + name + ".m3u8", list));
    }
    const SmallServer server(FolderServer(Folder()));
    for (const char* list : { "between/list.m3u8", "betweens/list.m3u8", "aired/list.m3u8" }) {
        SCOPED_TRACE(list);
        auto [container, streams] = Film(server, list);
        ASSERT_TRUE(container);
        for (const int from : { 0, 6, 10 }) {
            SCOPED_TRACE(from);
            const auto at = from ? container->Seek(from * second) : 0;
            EXPECT_NEAR(double(at.value_or(0)) / second, from, 0.1);
            std::map<int, Time> last;
            while (const PacketPtr packet = container->Read()) {
                const Time time = container->TimeOf(*packet);
                const Time before = last.try_emplace(packet->stream_index, time).first->second;
                EXPECT_NEAR(double(time - before) / second, 0, 0.1) << packet->stream_index << ' ' << time;
                last[packet->stream_index] = time;
            }
            for (const AVMediaType kind : { AVMEDIA_TYPE_VIDEO, AVMEDIA_TYPE_AUDIO })
                EXPECT_NEAR(double(last[streams[kind]]) / second, 14, 0.1) << kind;
        }
    }
}

// The film is joined near the end of what is there. All that lay before can be had too.
TEST(Pieces, OfAMatchOnTheAirAreSoughtFromWhereItWasJoined)
{
    Media("broadcast/list.m3u8", film + "-hls_segment_type mpegts");
    Media("sound/list%v.m3u8", film + asideSound);
    for (const char* list : { "broadcast/list.m3u8", "sound/list0.m3u8", "sound/list1.m3u8" }) {
        const QString name = Folder() + '/' + list;
        QByteArray text = ReadFile(name).value_or("");
        text.replace("TYPE:VOD", "TYPE:EVENT").replace("#EXT-X-ENDLIST", "");
        ASSERT_TRUE(WriteFile(name, text));
    }
    const SmallServer server(FolderServer(Folder()));
    for (const auto& [list, joined] : { std::pair("broadcast/list.m3u8", 6), std::pair("sound/list.m3u8", 8) }) {
        SCOPED_TRACE(list);
        auto [container, streams] = Film(server, list);
        ASSERT_TRUE(container);
        std::optional<Time> place;
        const auto reach = [&, &streams = streams](int wanted) {
            place = container->Seek(wanted * second);
            EXPECT_TRUE(place);
            PacketPtr packet = container->Read();
            while (packet && packet->stream_index != streams[AVMEDIA_TYPE_VIDEO])
                packet = container->Read();
            return packet ? std::lround(double(container->TimeOf(*packet)) / second) : -1;
        };
        EXPECT_EQ(reach(1), joined); // a key frame comes every two seconds
        EXPECT_FALSE(container->HasCome());
        EXPECT_EQ(std::lround(double(place.value_or(0)) / second), joined + 1);
        EXPECT_EQ(reach(joined - 1), joined - 2);                    // at once from the new place
        std::this_thread::sleep_for(std::chrono::milliseconds(250)); // else it would be a jump from the old place
        for (const auto& [wanted, reached] : { std::pair(3, 2), std::pair(0, 0), std::pair(11, 10) })
            EXPECT_EQ(reach(wanted), reached);
        EXPECT_TRUE(container->HasCome());
        EXPECT_EQ(container->LatestPiece() / second, 10);
    }
}

// The film is joined at its last but one piece, and its first one comes again before the last.
TEST(Pieces, OfAMatchOnTheAirAreSoughtRightlyBehindAnAdvertisement)
{
    Media("airing/list.m3u8", film + "-hls_segment_type mpegts");
    QByteArray text = ReadFile(Folder() + "/airing/list.m3u8").value_or("");
    const qsizetype first = text.indexOf("#EXTINF"), last = text.lastIndexOf("#EXTINF");
    const QByteArray cut = "#EXT-X-DISCONTINUITY\n",
                     piece = text.sliced(first, text.indexOf("#EXTINF", first + 1) - first);
    text.insert(last, cut + piece + cut).replace("TYPE:VOD", "TYPE:EVENT").replace("#EXT-X-ENDLIST", "");
    ASSERT_TRUE(WriteFile(Folder() + "/airing/list.m3u8", text));
    const SmallServer server(FolderServer(Folder()));
    for (const auto& [seen, what] : { std::pair(1, "before it"), std::pair(3, "in it"), std::pair(5, "behind it") }) {
        SCOPED_TRACE(what);
        auto [container, streams] = Film(server, "airing/list.m3u8");
        ASSERT_TRUE(container);
        PacketPtr packet;
        do
            packet = container->Read();
        while (packet && container->TimeOf(*packet) < seen * second);
        const auto place = container->Seek(second);
        EXPECT_EQ(std::lround(double(place.value_or(0)) / second), 9);
        packet = container->Read();
        EXPECT_EQ(packet ? std::lround(double(container->TimeOf(*packet)) / second) : -1, 8);
    }
}

// Pieces may be encrypted by their numbers.
TEST(Pieces, KeepTheirNumbersAndKeys)
{
    const QByteArray list =
        "#EXTM3U\n#EXT-X-MEDIA-SEQUENCE:7\n#EXT-X-MAP:URI=\"i\"\n#EXT-X-KEY:METHOD=AES-128,URI=\"k\"\n"
        "#EXTINF:4,\na\n#EXTINF:4,\nb\n#EXT-X-ENDLIST\n";
    EXPECT_EQ(ListFrom(list, 1),
        "#EXTM3U\n#EXT-X-MEDIA-SEQUENCE:7\n#EXT-X-MAP:URI=\"i\"\n#EXT-X-KEY:METHOD=AES-128,URI=\"k\"\n#EXT-X-MEDIA-"
        "SEQUENCE:8\n#EXTINF:4,\nb\n"
        "#EXT-X-ENDLIST\n");
}
