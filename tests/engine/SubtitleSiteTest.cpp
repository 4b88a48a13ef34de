#include "engine/subtitles/SubtitleSite.h"

#include "platform/text/CodePage.h"
#include "subtitles/SubtitleArchive.h"
#include "subtitles/SubtitleTrack.h"
#include "tests/FreshMachine.h"
#include "tests/Media.h"

#include <future>

namespace {

// Answers by the name that is asked for.
constexpr auto server = R"(
import socket, time
s = socket.create_server(('127.0.0.1', 0))
print(s.getsockname()[1], flush=True)
while True:
    c = s.accept()[0]
    asked = c.recv(4096).split()[1]
    if asked == b'/silent':
        print('asked', flush=True)
        time.sleep(600)
    c.sendall({ b'/cut': b'HTTP/1.0 200 OK\r\nContent-Length: 99\r\n\r\nhalf',
                b'/missing': b'HTTP/1.0 404 No\r\n\r\nsorry',
                b'/page': b'HTTP/1.0 200 OK\r\n\r\n<h1>404 Not Found</h1>',
                b'/broken': b'HTTP/1.0 500 No\r\n\r\nsorry' }.get(asked, b'HTTP/1.0 200 OK\r\n\r\nwhole'))
    c.close()
)";

using SubtitleSite = FreshMachine;

} // namespace

TEST_F(SubtitleSite, TakesItsWordFromTheFilm)
{
    EXPECT_EQ(FindSearchWord("/films/The.Matrix.Reloaded.avi"), "MATRIX");
    EXPECT_EQ(FindSearchWord("The Long Walk (2019).mkv"), "The Long Walk");
    EXPECT_EQ(FindSearchWord("The.Good.Wife.S01E01.720p.HDTV.mkv"), "The Good Wife");
    EXPECT_EQ(FindSearchWord("Up.2009.BluRay.x264.mkv"), "Up");
    EXPECT_EQ(FindSearchWord("Lost.City.DVDRip.avi"), "Lost City");
    EXPECT_EQ(FindSearchWord("BBC.2006.Planet.Earth.avi"), "PLANET");
    EXPECT_EQ(FindSearchWord("Heat (1995).mkv"), "HEAT");
    EXPECT_EQ(FindSearchWord("La_Vie.avi"), "La_Vie");
    EXPECT_EQ(FindSearchWord("movie_2003.avi"), "MOVIE");
    EXPECT_EQ(FindSearchWord("film.mkv"), "film");
    EXPECT_EQ(FindSearchWord("괴물.2006.BluRay.mkv"), "괴물");
    EXPECT_EQ(FindSearchWord("Host.2006.괴물.mkv"), "괴물");
    EXPECT_EQ(FindSearchWord("센과 치히로의 행방불명.avi"), "센과 치히로의 행방불명");
    EXPECT_EQ(TSubtitleSite("site/", {}).BrowserPage("가&b"), "http://site/zboard/search6.php?kw=%B0%A1%26b");
    EXPECT_EQ(FillSearchTemplate("http://a/%20%d?q=%s", "가%s"), "http://a/%20%d?q=%EA%B0%80%25s");
}

TEST_F(SubtitleSite, ReadsOnlyWebLinksOfAPage)
{
    const QString page =
        "<a href=\"v?a&sn=off&b\"><b>첫째</b></a>\r\n<a href=\"http://mirror/가 b.smi\">파일1</a>\r\n"
        "<a href=\"file:///etc/passwd\">x</a>\n<a href=\"/etc/a.smi\">x</a>\n"
        "<a href=\"https://other/b%20100%.zip\">파일2</a>\n<br />\n<a href=\"http://site/c.smi\">x</a>";
    const auto links = TSubtitleSite("site", "mirror").ReadResultPage(BytesInCodePage(page, "CP949"));
    ASSERT_EQ(links.size(), 3u);
    EXPECT_EQ(links[0].Title + links[0].Url, "첫째 [File 1]http://site/%B0%A1%20b.smi");
    EXPECT_EQ(FileNameOfUrl(links[0].Url), "가 b.smi");
    EXPECT_EQ(links[1].Title + links[1].Url, "첫째 [File 2]https://other/b%20100%25.zip");
    EXPECT_TRUE(links[0].IsFirstFile && !links[1].IsFirstFile && links[2].Title.isEmpty());
}

TEST_F(SubtitleSite, NoFailedDownloadCountsAsAFile)
{
    QProcess python;
    python.start("python3", { "-c", server });
    ASSERT_TRUE(python.waitForReadyRead(30'000));
    const QString site = "http://127.0.0.1:" + python.readLine().trimmed() + '/';

    EXPECT_EQ(DownloadSubtitle(site + "good", {}).Value, "whole");
    QSet<QString> problems;
    for (const QString& url :
        { site + "cut", site + "missing", site + "page", site + "broken", QString("http://127.0.0.1:1/") }) {
        const auto file = DownloadSubtitle(url, {});
        EXPECT_TRUE(file.Value.isEmpty() && !file.Problem.isEmpty()) << url.toStdString();
        problems << file.Problem;
    }
    EXPECT_EQ(problems.size(), 4); // an error page is a missing file

    std::stop_source stop;
    auto silent = std::async(std::launch::async, [&] { return DownloadSubtitle(site + "silent", stop.get_token()); });
    EXPECT_TRUE(python.waitForReadyRead(30'000));
    stop.request_stop();
    EXPECT_EQ(silent.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    python.kill();
    python.waitForFinished();
}

TEST_F(SubtitleSite, AnArchiveWritesNothingOutsideItsFolder)
{
    const QString outside = Folder() + "/outside.srt";
    QByteArray zip = Shell("python3 - " + outside, R"(
import io, sys, zipfile
b = io.BytesIO()
with zipfile.ZipFile(b, 'w') as z:
    z.writestr('folder/', '')
    z.writestr('__MACOSX/folder/._words.srt', 'notes')
    z.writestr('../../../..' + sys.argv[1], '1\n00:00:01,000 --> 00:00:02,000\nwords\n')
sys.stdout.buffer.write(b.getvalue())
)");
    const TSubtitleArchive archive(zip);
    ASSERT_EQ(archive.Names().size(), 1);
    const TReadTrack track = ReadArchivedTrack(Settings, archive, archive.Names()[0]);
    ASSERT_TRUE(track.Value);
    EXPECT_EQ(track.Value->FileName + track.Value->Classes.at(0).Lines.at(0).Text, "outside.srtwords");
    EXPECT_FALSE(FileExists(outside));

    const TSubtitleArchive damaged(zip.replace("words", "wards"));
    EXPECT_EQ(ReadArchivedTrack(Settings, damaged, archive.Names()[0]).Problem, DamagedArchiveText());
    EXPECT_TRUE(TSubtitleArchive("Rar!nothing").Names().isEmpty());
}

TEST_F(SubtitleSite, KoreanNamesInArchivesAreKnownInEveryLanguage)
{
    constexpr auto packer = R"(
import io, struct, sys, zipfile, zlib
name, data = b'\xb1\xab\xb9\xb0.srt', b'1\n00:00:01,000 --> 00:00:02,000\nwords\n'
def block(kind, flags, body):
    head = struct.pack('<BHH', kind, flags, 7 + len(body)) + body
    return struct.pack('<H', zlib.crc32(head) & 0xffff) + head
stored = struct.pack('<IIBIIBBHI', len(data), len(data), 2, zlib.crc32(data), 0x50210000, 20, 0x30, len(name), 0x20)
rar = b'Rar!\x1a\x07\0' + block(0x73, 0, bytes(6)) + block(0x74, 0x8000, stored + name) + data + block(0x7b, 0, b'')
b = io.BytesIO()
with zipfile.ZipFile(b, 'w') as z:
    z.writestr('NAME.srt', data)
sys.stdout.buffer.write(rar if sys.argv[1] == 'rar' else b.getvalue().replace(b'NAME.srt', name))
)";
    const QByteArray before = ProcessCodePage();
    SetProcessCodePage("CP1252");
    for (const QString kind : { "rar", "zip" }) {
        const TSubtitleArchive archive(Shell("python3 - " + kind, packer));
        EXPECT_EQ(archive.Names().join(u'|').toStdString(), "괴물.srt");
        EXPECT_TRUE(ReadArchivedTrack(Settings, archive, "괴물.srt").Value) << kind.toStdString();
    }
    EXPECT_EQ(RecognizedName(TextFromCodePage(BytesInCodePage(u"첫째 노래", "CP949"), "CP1252")), "첫째 노래");
    SetProcessCodePage("CP949");
    for (const QString name : { "첫째 노래", "꽃", "똠얌꿍", "사랑 愛", "さくら", "Песня" })
        EXPECT_EQ(RecognizedName(name), name);
    for (const auto& [name, page] : { std::pair(QString("上を向いて"), "CP932"), { "海の声（浦島太郎）", "CP932" },
             { "Größe", "CP1252" }, { "Катюша", "CP1251" } })
        EXPECT_EQ(RecognizedName(TextFromCodePage(BytesInCodePage(name, page), "CP949")), name);
    SetProcessCodePage("CP932");
    EXPECT_EQ(RecognizedName("さくら"), "さくら");
    SetProcessCodePage("CP936");
    EXPECT_EQ(RecognizedName("第二集.srt"), "第二集.srt"); // its bytes are frequent Korean letters, too
    SetProcessCodePage(before);
}
