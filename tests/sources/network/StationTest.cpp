#include "sources/network/ShoutcastThread.h"
#include "tests/Media.h"
#include "tests/sources/network/SmallServer.h"

using namespace std::chrono_literals;

namespace {

QByteArray Song(int seconds)
{
    const QString name =
        Media("song.mp3", "-f lavfi -i sine=d=20 -c:a libmp3lame -b:a 128k -write_xing 0 -id3v2_version 0");
    QFile file(name);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.read(seconds * 16000);
}

} // namespace

TEST(Shoutcast, GoesOnWhereAStationDropsTheConnection)
{
    constexpr int interval = 8000;
    std::atomic<int> visits { 0 };
    SmallServer station([&](const SmallConnection& client) {
        const bool wantsTitles = client.ReadHead().contains("Icy-MetaData: 1");
        const QByteArray title = visits++ == 0 ? "Don't Stop" : "노래";
        QByteArray block = "StreamTitle='" + title + "';";
        block.append((16 - block.size() % 16) % 16, '\0');
        client.Send(
            "ICY 200 OK\r\nicy-br:128\r\nicy-metaint:" + QByteArray::number(wantsTitles ? interval : 0) + "\r\n\r\n");
        const QByteArray song = Song(4);
        for (qsizetype at = 0; at < song.size(); at += interval)
            client.Send(song.mid(at, interval) + char(block.size() / 16) + block);
        if (visits == 2)
            client.Read(1);
    });
    TShoutcastThread radio;
    ASSERT_TRUE(radio.Connect(station.Address("http", "radio")));
    QStringList titles;
    Time end = 0;
    while (radio.WaitForNext(10s, {})) {
        const TMP3Frame frame = radio.Take();
        EXPECT_EQ(frame.Start, end);
        end = frame.Stop;
        if (!titles.endsWith(frame.Title))
            titles += frame.Title;
        if (end > 7 * second)
            break;
    }
    EXPECT_GT(end, 7 * second);
    EXPECT_EQ(titles, QStringList({ "", "Don't Stop", "노래" }));
    EXPECT_EQ(station.Connections(), 2);
}

TEST(HTTPTempStream, TellsTheStationsNameWhileNoSongIsNamed)
{
    SmallServer station([](const SmallConnection& client) {
        client.ReadHead();
        client.Send("HTTP/1.0 200 OK\r\nicy-name:Radio 노래\r\nicy-metaint:1\r\n\r\n");
        for (const char* text : { "StreamTitle='Song';", "", "StreamUrl='';", "StreamTitle='';" }) {
            const QByteArray block = QByteArray(text).leftJustified((qstrlen(text) + 15) / 16 * 16, '\0');
            client.Send('1' + QByteArray(1, char(block.size() / 16)) + block);
        }
        client.Send("2");
        client.Read(1);
    });
    THTTPTempStream stream;
    QStringList titles;
    stream.OnTitle = [&](const QString& title) { titles += title; };
    ASSERT_TRUE(stream.Open(station.Address("http", "radio")));
    while (stream.read(1) != "2") { }
    EXPECT_EQ(titles, QStringList({ "Radio 노래", "Song", "Radio 노래" }));
}

TEST(Shoutcast, KeepsNoMoreThanAMinuteWhilePaused)
{
    SmallServer station([](const SmallConnection& client) {
        client.ReadHead();
        client.Send("HTTP/1.0 200 OK\r\nicy-br: 128\r\n\r\n");
        for (const QByteArray song = Song(20); client.Send(song);) { }
    });
    TShoutcastThread radio;
    ASSERT_TRUE(radio.Connect(station.Address("http", "radio")));
    for (int i = 0; i < 100 && radio.End() < 60 * second; i++)
        std::this_thread::sleep_for(50ms);
    std::this_thread::sleep_for(200ms);
    EXPECT_LT(radio.End(), 61 * second);
}
