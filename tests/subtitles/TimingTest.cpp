#include "tests/subtitles/Document.h"

#include <QFileInfo>

namespace {

constexpr int64_t unitsInMs = 10'000;

QString Shown(const TDocument& document, int ms, bool allClasses = false, int classIndex = -1, int excludeClass = -1)
{
    const auto shown = document.Track.GetCaptionsAt(ms * unitsInMs, allClasses, classIndex, excludeClass);
    EXPECT_EQ(shown.Styles.size(), size_t(shown.Text.size()));
    return QString(shown.Text).replace('\r', '/');
}

} // namespace

TEST(CaptionTiming, ALineIsShownFromItsStartToItsEnd)
{
    TDocument document("<SAMI><SYNC Start=1000>a<SYNC Start=4000>bc<SYNC Start=9000>&nbsp;<SYNC Start=10000>d");
    const struct {
        int Ms;
        const char* Text;
    } cases[] = { { 1000, "" }, { 1001, "a" }, { 3999, "a" }, { 4000, "" }, { 4001, "bc" }, { 8999, "bc" },
        { 9001, "" }, { 11000, "d" }, { 11001, "" } };
    for (const auto& [ms, text] : cases)
        EXPECT_EQ(Shown(document, ms), text) << ms;
    EXPECT_TRUE(document.Track.GetCaptionsAt(0).Positions.empty()); // before its first line

    document.Track.AutoDuration = false;
    EXPECT_EQ(Shown(document, 49'999), "d");
    document.Track.Classes[0].Offset = 500;
    EXPECT_EQ(Shown(document, 1400), "");
    EXPECT_EQ(Shown(document, 4500 + 1), "bc");
}

TEST(CaptionTiming, TheNewestOfOverlappingLinesIsOnTop)
{
    const TDocument document("1\n00:00:00,000 --> 00:00:10,000\nA\n\n2\n00:00:05,000 --> 00:00:08,000\nB\nb\n");
    EXPECT_EQ(Shown(document, 4000), "A");
    EXPECT_EQ(Shown(document, 6000), "B/b/A");
    EXPECT_EQ(Shown(document, 9000), "A");
}

TEST(CaptionTiming, ALongLineStaysWhileShortOnesComeAndGo)
{
    TDocument document("1\n00:00:01,000 --> 00:00:20,000\nA\n\n2\n00:00:03,000 --> 00:00:05,000\nB\n\n"
                       "3\n00:00:08,000 --> 00:00:09,000\nC\n");
    for (const bool autoDuration : { true, false }) {
        document.Track.AutoDuration = autoDuration;
        EXPECT_EQ(Shown(document, 8500), "C/A");
        EXPECT_EQ(Shown(document, 15000), "A");
        EXPECT_EQ(Shown(document, 20500), "");
    }
}

TEST(CaptionTiming, LinesOfTwoFilesWithoutEndsShowTogether)
{
    const QString sami = "<SAMI><SYNC Start=%2><P Class=KRCC>%1<P Class=ENCC>%1"
                         "<SYNC Start=%3><P Class=KRCC>&nbsp;<P Class=ENCC>&nbsp;"
                         "<SYNC Start=%4><P Class=KRCC>%1%1<P Class=ENCC>%1%1";
    TDocument document(sami.arg("a").arg(1000).arg(4000).arg(6000));
    const QString disordered = "<SYNC Start=6600><P Class=KRCC>c<SYNC Start=9000><P Class=KRCC>d";
    ASSERT_TRUE(document.Track.LoadFromText(
        sami.arg("b").arg(2000).arg(5000).arg(7000) + disordered, {}, { .Clear = false, .IsOverlay = true }));
    EXPECT_EQ(Shown(document, 3500), "b/a");
    EXPECT_EQ(Shown(document, 4500), "b");
    EXPECT_EQ(Shown(document, 5500), "");
    EXPECT_EQ(Shown(document, 6500, true), "aa//aa"); // each language in its place
    EXPECT_EQ(Shown(document, 7500), "bb");
}

TEST(CaptionDocument, OneBadByteCostsOneLetter)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("a.srt"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("1\n00:00:01,000 --> 00:00:02,000\n안녕 \xFF하세요\n")
        && file.flush());
    TDocument document;
    ASSERT_TRUE(document.Track.LoadFromFile(file.fileName()));
    EXPECT_EQ(Shown(document, 1500), "안녕 \uFFFD하세요");
}

TEST(CaptionTiming, LanguagesStandInTheirOwnBlocks)
{
    TDocument document("<SAMI><SYNC Start=0 End=9000><P Class=KRCC>가<P Class=ENCC>a<P Class=JPCC>あ");
    EXPECT_EQ(document.Names(), "KRCC JPCC ENCC");
    EXPECT_EQ(Shown(document, 10, true), "가//あ//a");
    EXPECT_EQ(Shown(document, 10, true, -1, 1), "가//a");
    document.Track.LimitLines = false;
    EXPECT_EQ(Shown(document, 10, true), "가/あ/a");
    EXPECT_EQ(Shown(document, 10), "가");
    EXPECT_EQ(Shown(document, 10, false, 2), "a");
    EXPECT_EQ(Shown(document, 10, false, -1, 0), "あ"); // a second place shows the other of two
    document.Track.SetClassIndex(2);
    EXPECT_EQ(Shown(document, 10, false, -1, 2), "");
    EXPECT_EQ(document.Track.GetCaptionsAt(100'000).ShownPositions, TSmiArrayOfInt({ -1, -1, 0 }));
    EXPECT_EQ(document.Track.GetCaptionsAt(100'000).Positions, TSmiArrayOfInt({ 0, 0, 0 }));
}

TEST(CaptionTiming, StepsOverEmptyLines)
{
    const TDocument document(
        "<SAMI><SYNC Start=1000>a<SYNC Start=2000>&nbsp;<SYNC Start=3000>b<SYNC Start=4000>&nbsp;");
    TSmiArrayOfInt positions = document.Track.PositionsAt(500);
    EXPECT_FALSE(document.Track.CurrentCaptionTime(positions));
    EXPECT_EQ(document.Track.NextCaptionTime(positions), 1000);
    EXPECT_EQ(document.Track.NextCaptionTime(positions), 3000);
    EXPECT_FALSE(document.Track.NextCaptionTime(positions));
    EXPECT_EQ(document.Track.CurrentCaptionTime(positions), 3000);
    EXPECT_EQ(document.Track.PrevCaptionTime(positions), 1000);
    EXPECT_EQ(document.Track.NextCaptionTime(positions, true), 2000);
}

TEST(CaptionTiming, StepsFromLineToLineWhereCaptionsRollUp)
{
    TDocument document;
    ASSERT_TRUE(document.Track.LoadFromText("WEBVTT\n\n00:01.000 --> 00:03.000\none\n\n00:03.000 --> 00:03.010\none\n\n"
                                            "00:03.010 --> 00:05.000\none\ntwo\n\n00:05.000 --> 00:05.010\ntwo\n\n"
                                            "00:05.010 --> 00:07.000\ntwo\nthree\n",
        "a.vtt", {}));
    TSmiArrayOfInt positions = document.Track.PositionsAt(6000);
    EXPECT_EQ(document.Track.PrevCaptionTime(positions), 3010);
    EXPECT_EQ(document.Track.PrevCaptionTime(positions), 1000);
    EXPECT_EQ(document.Track.NextCaptionTime(positions), 3010);
    EXPECT_EQ(document.Track.NextCaptionTime(positions), 5010);
}

TEST(CaptionDocument, AddsFindsAndRemovesClassesAndLines)
{
    TDocument document;
    TSubtitleTrack& track = document.Track;
    EXPECT_TRUE(track.EnsureClass());
    EXPECT_FALSE(track.EnsureClass());
    track.Classes[0].Name.clear();
    EXPECT_EQ(track.FindClass("krcc"), 0);
    track.AddClass("B", true);
    track.AddClass("JPCC", false);
    EXPECT_EQ(document.Names(), "JPCC KRCC B");
    track.SetClassFilter("krcc, encc;jpcc");
    EXPECT_EQ(track.ClassFilter(), QStringList({ "KRCC", "ENCC", "JPCC" }));
    track.AddClass("encc", false);
    EXPECT_EQ(document.Names(), "JPCC KRCC B encc");

    for (const int start : { 5, 3, 5, 1 })
        track.Classes[1].Lines.push_back({ .Text = QString::number(start), .Start = start });
    track.SortLines();
    EXPECT_EQ(document.Lines(1), "1 1|3 3|5 5|5 5");
    track.RemoveLinesAt(1, 5);
    EXPECT_EQ(document.Lines(1), "1 1|3 3");

    EXPECT_TRUE(IsSubtitleExtension(".smi .srt;.sub", "/a/b.SRT"));
    EXPECT_FALSE(IsSubtitleExtension(".smi .srt", "/a/srt"));
}

TEST(CaptionDocument, ReadsAddressesThroughThePlayer)
{
    QStringList asked;
    QByteArray answer = "<SAMI><SYNC Start=1>a";
    TSubtitleTrack::Fetch = [&](const QString& address, int64_t) {
        asked << address;
        return answer;
    };
    TDocument document;
    EXPECT_TRUE(document.Track.LoadSubtitle("http://host/a.avi?sami=http://host/b.smi"));
    EXPECT_EQ(asked, QStringList("http://host/b.smi"));
    EXPECT_EQ(document.Lines(), "1 a");

    EXPECT_FALSE(document.Track.LoadSubtitle("http://host/a.avi?sami=/etc/passwd.smi"));
    answer += '\xFF';
    EXPECT_FALSE(document.Track.LoadSubtitle("http://host/b.smi"));
    EXPECT_EQ(asked.size(), 2);
    TSubtitleTrack::Fetch = {};
}

TEST(CaptionTiming, LyricsWithoutTimesGoByWithTheSong)
{
    QString sami = "<SAMI>";
    for (int line = 0; line < 20; line++)
        sami += QStringLiteral("<SYNC Start=%1><P Class=KRCC>%2").arg(LyricsSyncBase + line).arg(line);
    const TDocument document(sami);
    EXPECT_EQ(Shown(document, 5000), "");
    const std::pair<double, const char*> cases[] = { { 0, "0\r1\r2\r3\r4\r5\r6" }, { 0.5, "7\r8\r9\r10\r11\r12\r13" },
        { 1, "13\r14\r15\r16\r17\r18\r19" } };
    for (const auto& [share, text] : cases) {
        const TShownCaptions shown = document.Track.GetLyricsAt(share);
        EXPECT_EQ(shown.Text, text);
        EXPECT_EQ(shown.Styles.size(), size_t(shown.Text.size()));
    }
}
