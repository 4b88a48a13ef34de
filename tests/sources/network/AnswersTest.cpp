// What servers say, read from memory.
#include "sources/network/ByteRanges.h"
#include "sources/network/HTTPDownload.h"
#include "sources/network/HTTPMessage.h"
#include "sources/network/MP3Frames.h"
#include "sources/network/StationTitles.h"
#include "sources/network/UrlParts.h"

#include <gtest/gtest.h>

#include <random>

namespace {

QByteArray AllOf(IIncoming& from)
{
    QByteArray all;
    char piece[100];
    while (const size_t got = from.Recv(piece))
        all.append(piece, qsizetype(got));
    return all;
}

} // namespace

TEST(Url, IsReadWithoutLosingItsEscapes)
{
    struct Case {
        const char *Text, *Host;
        int Port;
        const char *Path, *User, *Password;
    };
    const Case cases[] = {
        { "http://me:p%40ss@host:8080/a%2Fb c?x=1%262", "host", 8080, "/a%2Fb%20c?x=1%262", "me", "p@ss" },
        { "HTTP://host/12:30/film.mkv", "host", 0, "/12:30/film.mkv", "", "" },
        { "mms://[::1]:1755/a", "::1", 1755, "/a", "", "" },
        { "http://host?list", "host", 0, "/?list", "", "" },
        { "http://host", "host", 0, "/", "", "" },
    };
    for (const Case& one : cases) {
        const auto url = ParseURL(one.Text);
        ASSERT_TRUE(url) << one.Text;
        EXPECT_EQ(std::tie(url->Host, url->Port, url->Path, url->User, url->Password),
            std::make_tuple(
                QByteArray(one.Host), one.Port, QByteArray(one.Path), QByteArray(one.User), QByteArray(one.Password)))
            << one.Text;
        EXPECT_FALSE(url->Url.contains("p%40ss")); // it may be logged
    }
    for (const char* none :
        { "host/file", "http://", "http://host/a\r\nX: 1", "http://ho st/", "http://host:99999/", "C:\\film.avi" })
        EXPECT_FALSE(ParseURL(none)) << none;
}

TEST(Url, OfARedirectStandsInTheOther)
{
    const auto from = *ParseURL("http://me:x@host:81/dir/a?b=/c");
    const char* const cases[][2] = { { "next", "http://host:81/dir/next" }, { "/Top", "http://host:81/Top" },
        { "//other/x", "http://other/x" }, { "https://Other/X", "https://Other/X" },
        { "?q", "http://host:81/dir/a?q" } };
    for (const auto& [location, place] : cases)
        EXPECT_EQ(FollowRedirect(from, location)->Url, place);
    for (const char* same : { "next", "/Top", "//host:81/x", "http://HOST:81/x" })
        EXPECT_EQ(FollowRedirect(from, same)->Password, "x") << same;
    for (const char* other : { "http://other:81/", "http://host/", "https://host:81/" }) // the login was for the first
        EXPECT_EQ(FollowRedirect(from, other)->User + FollowRedirect(from, other)->Password, "") << other;
}

TEST(HTTPAnswer, IsReadInAnyPieces)
{
    const QByteArray answer = "HTTP/1.1 200 OK\r\nicy-br:128\r\nTRANSFER-encoding: chunked\r\n\r\n"
                              "5;x=1\r\nHello\r\n0b\r\n, Worldwide\r\n0\r\n\r\nrubbish";
    for (const size_t atOnce : { 1, 7, 1000 }) {
        TIncomingMemory memory(answer, atOnce);
        TIncomingReader reader(memory);
        const auto head = THTTPMessage::Read(reader);
        ASSERT_TRUE(head);
        EXPECT_EQ(head->Status, 200);
        EXPECT_EQ(head->Header("Icy-BR"), "128");
        THTTPBody body(reader, *head);
        EXPECT_EQ(AllOf(body), "Hello, Worldwide");
    }
}

TEST(HTTPAnswer, OfRubbishEnds)
{
    class Endless : public IIncoming {
    public:
        explicit Endless(char what)
            : what(what)
        {
        }
        size_t Recv(std::span<char> to) override
        {
            std::ranges::fill(to, what);
            Sent += to.size();
            return to.size();
        }
        size_t Sent = 0;

    private:
        const char what;
    };
    for (const char one : { 'x', '\n', '\0' }) {
        Endless rubbish(one);
        TIncomingReader reader(rubbish);
        EXPECT_FALSE(THTTPMessage::Read(reader));
        EXPECT_LT(rubbish.Sent, 100'000u);
    }
}

TEST(ContentRange, IsBelievedOnlyWhenItMakesSense)
{
    const auto range = ParseContentRange("bytes 5-9/6000000000");
    ASSERT_TRUE(range);
    EXPECT_EQ(range->First, 5);
    EXPECT_EQ(range->Total, 6'000'000'000);
    for (const char* none :
        { "", "bytes */10", "bytes 5-9/*", "bytes 9-5/10", "bytes 0-10/10", "items 0-1/2", "bytes -5-9/20" })
        EXPECT_FALSE(ParseContentRange(none)) << none;
}

TEST(Titles, AreTakenOutOfTheSound)
{
    const auto block = [](QByteArray text) {
        text.append((16 - text.size() % 16) % 16, '\0');
        return char(text.size() / 16) + text;
    };
    const QByteArray stream = "12345678" + block("StreamTitle='Don't Stop';StreamUrl='x';") + "abcdefgh" + block("")
        + "ABCDEFGH" + block("StreamTitle='\xEB\x85\xB8\xEB\x9E\x98';") + "87654321"
        + block("StreamTitle='&#45432;&#47000;'") + "end";
    for (const size_t atOnce : { 1, 1000 }) {
        QStringList titles;
        TIncomingMemory memory(stream, atOnce);
        TStationTitles sound(memory, 8, [&](const QString& title) { titles += title; });
        EXPECT_EQ(AllOf(sound), "12345678abcdefghABCDEFGH87654321end");
        EXPECT_EQ(titles, QStringList({ "Don't Stop", "노래", "노래" }));
    }
}

TEST(MP3Frames, AreFoundBehindWhatIsNone)
{
    QByteArray frame(417, '\x11'); // 128 kbit/s at 44.1 kHz
    frame.replace(0, 4, "\xFF\xFB\x90\x04");
    const QByteArray stream =
        frame.sliced(300) + "\xFF\xFB\x90" + frame + frame + "StreamTitle" + frame + frame + frame.first(9);
    TMP3Frames frames;
    int count = 0;
    for (const char one : stream) {
        frames.Add(QByteArrayView(&one, 1));
        TMP3Sound sound;
        int samples = 0;
        for (QByteArray found; !(found = frames.Next(sound, samples)).isEmpty(); count++) {
            EXPECT_EQ(found, frame);
            EXPECT_EQ(samples, 1152);
            EXPECT_EQ(sound.BitRate, 128000);
        }
    }
    EXPECT_EQ(count, 4);
}

TEST(ByteRanges, AreWhatWasAdded)
{
    std::mt19937 random(1);
    TByteRanges ranges;
    std::vector<bool> there(201);
    for (int i = 0; i < 60; i++) {
        const int from = int(random() % 200), to = std::min(200, from + int(random() % 12));
        ranges.Add(from, to);
        std::fill(there.begin() + from, there.begin() + to, true);
        for (int at = 0; at < 200; at++)
            ASSERT_EQ(ranges.EndOf(at), std::find(there.begin() + at, there.end(), false) - there.begin());
        ASSERT_EQ(ranges.Count(), std::count(there.begin(), there.end(), true));
    }
}
