#include "sources/network/UrlFileStream.h"
#include "filterbase/ServerAnswer.h"
#include "platform/filters/Container.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "sources/network/BlockDownload.h"
#include "sources/network/DownloadCache.h"
#include "sources/network/URLFileReader.h"
#include "tests/Media.h"
#include "tests/sources/network/SmallServer.h"

#include <QElapsedTimer>
#include <QFile>
#include <QtEndian>

#include <gtest/gtest.h>

#include <fcntl.h>
#include <random>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/statvfs.h>

using namespace std::chrono_literals;

namespace {

[[maybe_unused]] const bool hasOwnCache = qputenv("XDG_CACHE_HOME", Folder().toLocal8Bit());

QByteArray Noise(int size)
{
    std::mt19937 random(7);
    QByteArray bytes(size, Qt::Uninitialized);
    std::ranges::generate(bytes, [&] { return char(random()); });
    return bytes;
}

QByteArray ReadAt(TUrlFileStream& file, int64_t position, int count)
{
    QByteArray bytes(count, '\0');
    bytes.truncate(qsizetype(file.ReadAt(position, std::as_writable_bytes(std::span(bytes.data(), size_t(count))))));
    return bytes;
}

// Speaks the block protocol, and knows one file by one login.
SmallServer::Answer BlockServer(const QByteArray& file)
{
    return [=](const SmallConnection& client) {
        const auto number = [&] { return int(LittleEndian(client.Read(4), 0)); };
        const auto text = [&] { return client.Read(number()); };
        const auto send = [&](qsizetype value, const QByteArray& bytes = {}) {
            QByteArray answer;
            AppendLittleEndian(answer, uint64_t(value));
            return client.Send(answer + bytes);
        };
        if (number() != 200)
            return;
        const QByteArray user = text(), password = text(), path = text();
        send(user == "guest" && password == "83061" && path == "dir/film.avi" ? file.size() : 0);
        while (number() == 201) {
            const int offset = number(), length = number();
            send(length, file.mid(offset, length));
        }
    };
}

} // namespace

TEST(UrlFileStream, ReadsLikeTheFileAtAnyPlace)
{
    const QByteArray film = Noise(3'000'001);
    SmallServer whole(WebServer(film)), cutting(WebServer(film, 300'000)), blocks(BlockServer(film));
    const TBlockServerLogin guest { "guest", "83061" };
    for (const QString& address :
        { whole.Address("http", "film"), cutting.Address("http", "film"), blocks.Address("vtl2", "dir/film.avi") }) {
        TUrlFileStream file;
        ASSERT_TRUE(file.Open(address, guest)) << address.toStdString();
        ASSERT_EQ(file.Size(), film.size());
        std::mt19937 random(3);
        for (int i = 0; i < 100; i++) {
            const int position = int(random() % uint32_t(film.size())), count = int(random() % 100'000);
            ASSERT_EQ(ReadAt(file, position, count), film.mid(position, count)) << address.toStdString();
        }
        ASSERT_EQ(ReadAt(file, 0, film.size() + 5), film);
        EXPECT_EQ(ReadAt(file, film.size(), 5), "");
        EXPECT_EQ(file.BytesArrived(), film.size());
    }
    TUrlFileStream stranger;
    EXPECT_FALSE(stranger.Open(blocks.Address("vtl2", "dir/other.avi"), guest));
}

TEST(UrlFileStream, TakesNoMoreOfALargeFileThanIsSoonRead)
{
    const QByteArray film = Noise(1 << 20).repeated(130);
    SmallServer server(WebServer(film));
    TUrlFileStream file;
    ASSERT_TRUE(file.Open(server.Address("http", "film")));
    const auto comesTo = [&] {
        int64_t before = -1;
        while (before != file.BytesArrived()) {
            before = file.BytesArrived();
            std::this_thread::sleep_for(600ms);
        }
        return before >> 20;
    };
    EXPECT_EQ(ReadAt(file, 0, 10), film.first(10));
    EXPECT_NEAR(double(comesTo()), 64, 2);
    EXPECT_EQ(ReadAt(file, 50 << 20, 10), film.first(10));
    EXPECT_NEAR(double(comesTo()), 114, 2);
}

// Some servers refuse other letters, though people write them.
TEST(UrlFileStream, AsksInAscii)
{
    SmallServer server([](const SmallConnection& client) {
        const bool isAscii = client.ReadHead().startsWith("GET /a%20%EC%98%81%2F?b=1 HTTP");
        client.Send(isAscii ? "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes 0-0/1\r\nContent-Length: 1\r\n\r\nx"
                            : "HTTP/1.1 400 Bad Request\r\n\r\n");
    });
    EXPECT_TRUE(TUrlFileStream().Open(server.Address("http", "a 영%2F?b=1")));
}

TEST(UrlFileStream, LeavesToOthersWhatItCantRead)
{
    SmallServer noRanges(WebServer(Noise(1000), 1000, false));
    SmallServer leadsAway([](const SmallConnection& client) {
        client.ReadHead();
        client.Send("HTTP/1.1 302 Found\r\nLocation: https://127.0.0.1/film\r\n\r\n");
    });
    for (const QString& address : { noRanges.Address("http", "film"), leadsAway.Address("http", "film"),
             QString("http://127.0.0.1:1/film"), QString("https://127.0.0.1/film"), QString("/etc/passwd") })
        EXPECT_FALSE(TUrlFileStream().Open(address)) << address.toStdString();
    EXPECT_EQ(leadsAway.Connections(), 1);

    SmallServer hasParts([](const SmallConnection& client) { // but gives all at once to whoever asks for all
        client.ReadHead();
        client.Send("HTTP/1.1 200 OK\r\nAccept-Ranges: bytes\r\nContent-Length: 1000\r\n\r\n" + Noise(1000));
    });
    EXPECT_FALSE(TUrlFileStream().Open(hasParts.Address("http", "film"), {}, true));
}

// The connection breaks on the way, and the end is wanted first.
TEST(UrlFileStream, ComesWholeWhereAServerGivesNoParts)
{
    const QByteArray film = Noise(1'000'001);
    std::atomic<int> visits = 0;
    SmallServer server([&](const SmallConnection& client) {
        client.ReadHead();
        client.Send("HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(film.size()) + "\r\n\r\n"
            + film.first(visits++ ? film.size() : 300'000));
    });
    TUrlFileStream file;
    ASSERT_TRUE(file.Open(server.Address("http", "film"), {}, true));
    EXPECT_EQ(ReadAt(file, film.size() - 100, 100), film.last(100));
    EXPECT_EQ(ReadAt(file, 0, film.size()), film);
    EXPECT_EQ(server.Connections(), 2);
}

// The rest never comes, and the server gives no parts.
TEST(URLFileReader, LetsWhatHasComeBeSought)
{
    const QString film = "-f lavfi -i testsrc=d=12:s=64x64:r=25 -f lavfi -i anoisesrc=d=12 ";
    const QString chapters = Folder() + "/chapters.txt";
    ASSERT_TRUE(WriteFile(chapters,
        ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/1\nSTART=0\nEND=9\ntitle=One\n"
        "[CHAPTER]\nTIMEBASE=1/1\nSTART=9\nEND=12\ntitle=Two\n"));
    const std::pair<const char*, QString> files[] = { { "arriving.mkv", "" }, { "arriving.avi", "" },
        { "arriving.ts", "" }, { "arriving.mp3", "-vn" }, { "arriving.flac", "-vn" }, { "arriving.ogg", "-vn" },
        { "arriving.mp4", "-i " + chapters + " -movflags +frag_keyframe+empty_moov" },
        { "indexed.mp4", "-movflags +faststart" }, { "indexed.m4a", "-vn -movflags +faststart" } };
    for (const auto& [name, how] : files) {
        SCOPED_TRACE(name);
        const QByteArray bytes = ReadFile(Media(name, film + how + " -g 25 -c:v mpeg4")).value_or("");
        const qsizetype come = bytes.size() * 3 / 4;
        SmallServer server([&](const SmallConnection& client) {
            client.ReadHead();
            client.Send("HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(bytes.size()) + "\r\n\r\n"
                + bytes.first(come));
            client.Read(1);
        });
        const QString address = server.Address("http", name);
        const TServerAnswer answer { address, "", bytes.size(), 0, false, bytes.left(1024) };
        const auto reader =
            std::make_shared<TURLFileReader>(TFilterContext { .Server = std::make_shared<TServerAnswer>(answer) });
        ASSERT_EQ(reader->Load(address), S_OK);
        Result result = S_OK;
        const auto container = Container::Open({ reader, &reader->Output() }, name, result);
        ASSERT_TRUE(container);
        for (const AVStream* stream : container->Streams()) // the chapters are a track of text
            EXPECT_NE(stream->codecpar->codec_type, AVMEDIA_TYPE_SUBTITLE);
        container->Select({ 0 });
        while (reader->QueryProgress() < double(come) / double(bytes.size()))
            std::this_thread::sleep_for(10ms);
        for (Time at = 0; at < 4 * second; at = container->TimeOf(*container->Read())) { }
        for (const int place : { 7, 5, 2 }) { // to a key frame that isn't far before
            const double reached = double(container->Seek(place * second).value_or(-1)) / second;
            EXPECT_TRUE(reached > place - 3 && reached < place + 0.1) << place << ": " << reached;
        }
        EXPECT_TRUE(container->HasCome());
        for (const int place : { 11, 100 }) {
            const Time last = container->Seek(place * second).value_or(-1);
            EXPECT_NEAR(double(last) / second, 6.5, 2.6) << place; // what has come ends at 9
            EXPECT_FALSE(container->HasCome()) << place;
            EXPECT_LE(container->TimeOf(*container->Read()), last) << place;
        }
        EXPECT_NEAR(double(container->Duration()) / second, 12, 5); // some only let one guess
    }
}

// Else an episode that goes on where it was left would first come up to there.
TEST(URLFileReader, StartsASongWithACoverAtAnyPlace)
{
    const QByteArray song =
        ReadFile(Media("covered.mp3",
                     "-f lavfi -i sine=d=60 -f lavfi -i color=s=64x64:d=0.04 -map 0 -map 1 -c:v mjpeg -b:a 320k"))
            .value_or("");
    const qsizetype middle = song.size() / 2;
    SmallServer server([&](const SmallConnection& client) {
        const QByteArray head = client.ReadHead();
        const qsizetype from = std::atoll(head.constData() + head.indexOf("bytes=") + 6);
        client.Send("HTTP/1.1 206 Partial Content\r\nContent-Range: bytes " + QByteArray::number(from) + '-'
            + QByteArray::number(song.size() - 1) + '/' + QByteArray::number(song.size()) + "\r\n\r\n"
            + (from < middle ? song.first(middle).mid(from, 300'000) : song.sliced(from)));
        client.Read(1);
    });
    const auto reader = std::make_shared<TURLFileReader>();
    ASSERT_EQ(reader->Load(server.Address("http", "song.mp3")), S_OK);
    Result result = S_OK;
    const auto container = Container::Open({ reader, &reader->Output() }, "song.mp3", result);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    EXPECT_NEAR(double(container->Seek(50 * second).value_or(0)) / second, 50, 1);
    EXPECT_LT(reader->QueryProgress(), 0.7);
}

// It may stand at the end, and by the time that it is there, all has come. A film of more than 4 GB states its size
// elsewhere. Fragments have tables of their own.
TEST(URLFileReader, ReadsAFilmWithOneTableLikeAFile)
{
    const auto box = [](const QByteArray& name, const QByteArray& value) {
        QByteArray size(4, 0);
        qToBigEndian(uint32_t(value.size() + 8), size.data());
        return size + name + value;
    };
    const QByteArray large = QByteArray::fromHex("00000001") + "mdat", track = box("trak", Noise(5000));
    const std::pair<QByteArray, bool> films[] = { { box("wide", "") + box("mdat", Noise(8184)), true },
        { box("wide", "") + large + Noise(8184), true }, { box("moov", track) + box("mdat", Noise(100)), true },
        { box("moov", track + box("mvex", "")) + box("moof", Noise(100)), false } };
    for (const auto& [film, hasOneTable] : films) {
        SmallServer server([&](const SmallConnection& client) {
            client.ReadHead();
            client.Send("HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(film.size()) + "\r\n\r\n" + film);
        });
        const QString address = server.Address("http", "film.mov");
        const TServerAnswer answer { address, "", film.size(), 0, false, film.left(1024) };
        TURLFileReader reader(TFilterContext { .Server = std::make_shared<TServerAnswer>(answer) });
        ASSERT_EQ(reader.Load(address), S_OK);
        EXPECT_EQ(reader.Output().CanSeek(), hasOneTable) << film.left(12).toHex().toStdString();
    }
}

// As after a night's pause.
TEST(URLFileReader, IsLedAnewWhereAPlaceHasClosed)
{
    const QByteArray film = Noise(1'000'000);
    std::atomic<bool> isOpen { true };
    SmallServer later(WebServer(film));
    SmallServer first([&](const SmallConnection& client) {
        if (isOpen.exchange(false))
            return WebServer(film, 300'000)(client);
        client.ReadHead();
        client.Send("HTTP/1.1 403 Forbidden\r\n\r\n");
    });
    SmallServer leads([&](const SmallConnection& client) {
        client.ReadHead();
        client.Send("HTTP/1.1 302 Found\r\nLocation: " + later.Address("http", "film").toLatin1() + "\r\n\r\n");
    });
    const TServerAnswer answer { first.Address("http", "film"), "", film.size(), 0, false, film.left(1024) };
    TURLFileReader reader(TFilterContext { .Server = std::make_shared<TServerAnswer>(answer) });
    ASSERT_EQ(reader.Load(leads.Address("http", "film")), S_OK);
    QByteArray end(1000, '\0');
    size_t got = 0;
    EXPECT_EQ(reader.Output().SyncRead(film.size() - 1000, std::as_writable_bytes(std::span(end)), got), S_OK);
    EXPECT_EQ(end, film.last(1000));
}

// Each connection is told another size.
TEST(URLFileReader, ReadsARecordingThatGrowsOnItsServer)
{
    const QByteArray film = Noise(1'100'000);
    std::atomic<qsizetype> size { 1'000'000 };
    SmallServer server(
        [&](const SmallConnection& client) { WebServer(film.first(size.fetch_add(10'000)), 300'000)(client); });
    TURLFileReader reader;
    ASSERT_EQ(reader.Load(server.Address("http", "film")), S_OK);
    for (const qsizetype place : { 990'000, 500'000 }) {
        QByteArray bytes(1000, '\0');
        size_t got = 0;
        EXPECT_EQ(reader.Output().SyncRead(place, std::as_writable_bytes(std::span(bytes)), got), S_OK);
        EXPECT_EQ(bytes, film.sliced(place, 1000));
    }
}

TEST(UrlFileStream, OfASilentServerHoldsUpNobody)
{
    const QByteArray film = Noise(1'000'000);
    const SmallServer::Answer answers = WebServer(film, 100'000);
    std::atomic<int> visits { 0 };
    SmallServer server([&](const SmallConnection& client) {
        if (visits++ == 0)
            answers(client);
        client.Read(100'000); // until the other side gives up
    });
    SmallServer mute([](const SmallConnection& client) { client.Read(100'000); });
    QElapsedTimer timer;
    timer.start();
    {
        TUrlFileStream file;
        ASSERT_TRUE(file.Open(server.Address("http", "film")));
        EXPECT_EQ(ReadAt(file, 0, 1000), film.first(1000));
        std::jthread seeks([&] {
            std::this_thread::sleep_for(100ms);
            file.Interrupt(true);
        });
        EXPECT_THROW(ReadAt(file, 900'000, 10), EReadFailed);
        seeks.join();
        file.Interrupt(false);
        EXPECT_EQ(ReadAt(file, 0, 1000), film.first(1000));
    }
    TUrlFileStream opening;
    std::jthread stops([&] {
        std::this_thread::sleep_for(100ms);
        opening.Leave();
    });
    EXPECT_FALSE(opening.Open(mute.Address("http", "film")));
    EXPECT_LT(timer.elapsed(), 30'000);
}

// Another player's film, for instance.
TEST(UrlFileStream, GoesOnWhereOthersFillTheDisk)
{
    const QString folder = Folder() + "/vantorel/Temp";
    ASSERT_TRUE(MakeFolders(folder));
    bool hasDisk = false;
    std::jthread([&] { // which alone sees that disk
        hasDisk = unshare(CLONE_NEWNS) == 0 && mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0
            && mount("none", NativeName(folder).constData(), "tmpfs", 0, "size=8m") == 0;
        if (!hasDisk)
            return;
        const QByteArray film = Noise(5'000'000), taken(4'500'000, 'x');
        const int other = open(NativeName(folder + "/other").constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        const SmallServer::Answer answers = WebServer(film, 300'000);
        std::atomic<int> visits { 0 };
        SmallServer server([&](const SmallConnection& client) {
            if (visits++ == 1) {
                EXPECT_EQ(pwrite(other, taken.constData(), size_t(taken.size()), 0), taken.size());
            }
            answers(client);
        });
        TUrlFileStream file;
        ASSERT_TRUE(file.Open(server.Address("http", "film")));
        for (const int start : { 0, 3'000'000, 1'000'000 }) {
            for (int at = start; at < film.size(); at += 100'000)
                ASSERT_EQ(ReadAt(file, at, 100'000), film.mid(at, 100'000)) << at;
        }
        close(other);
    })
        .join();
    if (!hasDisk)
        GTEST_SKIP() << "only root may make a small disk";
}

TEST(DownloadCache, TakesNoMoreRoomThanWhatArrivedAndLeavesNothing)
{
    const QString folder = Folder() + "/vantorel/Temp/", left = folder + "__TempData__0";
    ASSERT_TRUE(MakeFolders(folder) && WriteFile(left, "of an older player that was killed"));
    struct statvfs disk { };
    ASSERT_EQ(statvfs(NativeName(folder).constData(), &disk), 0);
    const int64_t free = int64_t(disk.f_bavail) * int64_t(disk.f_frsize);
    EXPECT_FALSE(TDownloadCache::Create(free - (100 << 20))); // others need some too
    EXPECT_FALSE(LookAt(left));

    const auto cache = TDownloadCache::Create(1 << 30), other = TDownloadCache::Create(1000);
    ASSERT_TRUE(cache && other && cache->Write(900 << 20, Noise(1000)) && other->Write(0, "other"));
    struct stat taken { };
    ASSERT_EQ(stat(NativeName(cache->FileName).constData(), &taken), 0);
    EXPECT_LT(taken.st_blocks * 512, 1 << 20);
    EXPECT_EQ(taken.st_mode & 077, 0u);
    EXPECT_TRUE(ListFolder(folder).empty()); // so nothing stays when this player is killed
    std::byte read[1000];
    EXPECT_TRUE(cache->Read(900 << 20, read));
    EXPECT_EQ(QByteArrayView(read, 1000), Noise(1000));
}
