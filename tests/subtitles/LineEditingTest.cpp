#include "subtitles/LineHistory.h"

#include "tests/subtitles/Document.h"

TEST(LineEditing, MarkupComesBackAsTheSameLineAndLeavesItsTwinAlone)
{
    TSubtitleTrack document(SubtitleLock());
    ASSERT_TRUE(document.LoadFromText("<SAMI>\n<SYNC Start=5000 End=6000><P Class=KRCC>first", "a.smi"));
    const TLinePlace twin = InsertLine(document, 0, { .Start = 5000, .Duration = 700 });
    SetLineMarkup(document, twin, "<font color=red>100%d</font> <<한글\nand <b>more", true);
    const TCaptionLine typed = *LineAt(document, twin);
    EXPECT_EQ(typed.Text, "100%d <한글\rand more");
    EXPECT_EQ(typed.Styles.front().Color, 0xFFu);
    EXPECT_EQ(typed.Duration, 700);

    SetLineMarkup(document, twin, MarkupOfLine(typed), true);
    EXPECT_TRUE(LineAt(document, twin)->Text == typed.Text && LineAt(document, twin)->Styles == typed.Styles);
    EXPECT_EQ(LineAt(document, { 0, 0 })->Text, "first");
    EXPECT_TRUE(document.IsChanged());
}

TEST(LineEditing, ShiftedLinesAreFoundAtTheirNewTimes)
{
    TSubtitleTrack document(SubtitleLock());
    ASSERT_TRUE(document.LoadFromText(
        "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a<SYNC Start=2000><P Class=KRCC>b<SYNC Start=3000><P Class=KRCC>c",
        "a"));
    const TLinePlaces moved = ShiftLines(document, { { 0, 0 }, { 0, 1 }, { 3, 3 } }, 1500);
    EXPECT_TRUE(moved == (TLinePlaces { { 0, 0 }, { 0, 2 } }));
    EXPECT_EQ(document.GetCaptionsAt(3200 * 10'000).Text, "c");
    EXPECT_EQ(document.GetCaptionsAt(3600 * 10'000).Text, "b");
}

TEST(LineEditing, RemovedAndShiftedLinesComeBackUnlessOthersHaveChanged)
{
    const auto document = std::make_shared<TSubtitleTrack>(SubtitleLock());
    ASSERT_TRUE(document->LoadFromText(
        "1\n00:00:01,000 --> 00:00:02,000\na\n\n2\n00:00:03,000 --> 00:00:04,000\nb\n", "a.srt"));
    const std::vector<TCaptionLine> read = document->Classes[0].Lines;
    TLineHistory history;
    const auto change = [&] {
        history.Do(document, { { 0, 0 } }, [&] { RemoveLine(*document, { 0, 0 }); });
        history.Do(document, { { 0, 0 } }, [&] { ShiftLines(*document, { { 0, 0 } }, 5000); });
    };
    change();
    EXPECT_TRUE(history.Undo(document) == (TLinePlaces { { 0, 0 } }) && history.Undo(document).size() == 1);
    EXPECT_TRUE(document->Classes[0].Lines == read);
    EXPECT_TRUE(history.Undo(document).empty());

    change();
    SetLineMarkup(*document, { 0, 0 }, "typed since", true);
    EXPECT_TRUE(history.Undo(document).empty());
    EXPECT_EQ(LineAt(*document, { 0, 0 })->Text, "typed since");
}

namespace {

// "a" from 1 to 5 s, "z" from 8 to 9 s.
constexpr const char* formats[] = { "1\n00:00:01,000 --> 00:00:05,000\na\n\n2\n00:00:08,000 --> 00:00:09,000\nz\n",
    "WEBVTT\n\n00:01.000 --> 00:05.000\na\n\n00:08.000 --> 00:09.000\nz\n",
    "<SAMI><SYNC Start=1000><P Class=KRCC>a<SYNC Start=5000><P Class=KRCC>&nbsp;<SYNC Start=8000><P Class=KRCC>z"
    "<SYNC Start=9000><P Class=KRCC>&nbsp;" };

QString ShownAt(const TSubtitleTrack& track, std::initializer_list<int> times)
{
    QStringList shown;
    for (const int ms : times)
        shown << track.GetCaptionsAt(int64_t(ms) * 10'000).Text;
    return shown.join(u'|');
}

} // namespace

TEST(LineEditing, SplitAndMergedLinesShareTheirTimeInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TDocument document(file);
        TSubtitleTrack& track = document.Track;
        const size_t before = track.Classes[0].Lines.size();
        TLinePlace half = InsertLine(track, 0, { .Start = 1001 }, 0);
        SetLineMarkup(track, half, "b", true);
        for (const int border : { 3000, 4000, 2000 }) {
            half = MoveLine(track, half, border);
            EXPECT_EQ(ShownAt(track, { border - 100, border + 100, 4900, 5100 }), "a|b|b|");
        }
        SetLineMarkup(track, { 0, 0 }, "a,\nB!", true);
        RemoveLine(track, half);
        EXPECT_EQ(ShownAt(track, { 1900, 4900, 5100 }), "a,\rB!|a,\rB!|");
        EXPECT_EQ(track.Classes[0].Lines.size(), before);
    }
}

TEST(LineEditing, ALineThatGoesLeavesAPauseInEveryFormat)
{
    for (const char* file : formats) {
        for (const bool isRemoved : { true, false }) {
            SCOPED_TRACE(file);
            TDocument document(file);
            const TLinePlace half = InsertLine(document.Track, 0, { .Start = 1001 }, 0);
            SetLineMarkup(document.Track, half, "b", true);
            MoveLine(document.Track, half, 3000);
            if (isRemoved)
                RemoveLine(document.Track, half);
            else
                MoveLine(document.Track, half, 20'000);
            EXPECT_EQ(ShownAt(document.Track, { 2900, 3100, 7900, 8100, 9100 }), "a|||z|");
        }
    }
}

TEST(LineEditing, AMovedLineKeepsItsLengthInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TDocument document(file);
        MoveLine(document.Track, { 0, 0 }, 20'000);
        EXPECT_EQ(ShownAt(document.Track, { 1900, 8100, 9100, 20'100, 23'900, 24'100 }), "|z||a|a|");
    }
}

TEST(LineEditing, ShiftedLinesTakeTheirEndsAlongInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TDocument document(file);
        ShiftLines(document.Track, { { 0, 0 } }, 2500);
        EXPECT_EQ(ShownAt(document.Track, { 3400, 3600, 5100, 7400, 7600, 8100 }), "|a|a|a||z");
    }
}

TEST(LineEditing, ABlankLineMovesTheEndOfTheOneBeforeInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TDocument document(file);
        for (const int end : { 6500, 3000, 7000 }) {
            MoveLine(document.Track, { 0, 1 }, end);
            EXPECT_EQ(ShownAt(document.Track, { end - 100, end + 100, 8100 }), "a||z");
        }
    }
}

TEST(LineEditing, ALineThatIsAddedInALongPauseEndsBeforeTheNext)
{
    TDocument document("1\n00:00:01,000 --> 00:00:05,000\na\n\n2\n00:01:00,000 --> 00:01:09,000\nz\n");
    SetLineMarkup(document.Track, InsertLine(document.Track, 0, { .Start = 20'000 }), "new", true);
    SetLineMarkup(document.Track, InsertLine(document.Track, 0, { .Start = 57'000 }), "near", true);
    EXPECT_EQ(ShownAt(document.Track, { 4000, 19'000, 21'000, 26'000, 58'000, 61'000 }), "a||new||near|z");
}

// Carelessly made files let a line begin a moment before the last one ends.
TEST(LineEditing, AMergedLineLastsAlsoWhereTheNextOneBeginsTooSoon)
{
    TDocument document("1\n00:00:01,000 --> 00:00:03,000\na\n\n2\n00:00:03,000 --> 00:00:05,000\nb\n\n"
                       "3\n00:00:04,950 --> 00:00:06,000\nc\n");
    SetLineMarkup(document.Track, { 0, 0 }, "a b", true);
    RemoveLine(document.Track, { 0, 1 });
    EXPECT_EQ(ShownAt(document.Track, { 2900, 4900, 5100 }), "a b|a b|c");
}

// A sign stands above two lines, the first of which has a second speaker.
TEST(LineEditing, LinesThatStandTogetherAreNotCutByOthers)
{
    TDocument document("1\n00:00:00,500 --> 00:00:20,000\nsign\n\n2\n00:00:01,000 --> 00:00:04,000\na\n\n"
                       "3\n00:00:02,000 --> 00:00:04,000\nb\n\n4\n00:00:08,000 --> 00:00:10,000\nc\n");
    TSubtitleTrack& track = document.Track;
    const auto spans = [&] {
        QStringList all;
        for (const TCaptionLine& line : track.Classes[0].Lines) {
            if (!line.Text.isEmpty())
                all << QString("%1 %2-%3").arg(line.Text).arg(line.Start).arg(line.Start + line.Duration);
        }
        return all.join(u' ');
    };
    SetLineMarkup(track, InsertLine(track, 0, { .Start = 6000, .Duration = 1000 }), "new", true);
    EXPECT_EQ(spans(), "sign 500-19999 a 1000-3999 b 2000-3999 new 6000-7000 c 8000-9999");
    MoveLine(track, { 0, 2 }, 1500);
    EXPECT_EQ(spans(), "sign 500-19999 a 1000-3999 b 1500-3499 new 6000-7000 c 8000-9999");
    SetLineMarkup(track, InsertLine(track, 0, { .Start = 9000 }), "d", true);
    EXPECT_EQ(spans(), "sign 500-19999 a 1000-3999 b 1500-3499 new 6000-7000 c 8000-8999 d 9000-9999");
}

TEST(LineEditing, ALineThatPassesThroughAnotherLanguageChangesNoOther)
{
    TDocument document("<SAMI><SYNC Start=1000><P Class=KRCC>a<P Class=ENCC>b<SYNC Start=3000><P Class=KRCC>&nbsp;"
                       "<P Class=ENCC>&nbsp;<SYNC Start=9000><P Class=KRCC>c<P Class=ENCC>d");
    const TCaptionClassList korean = document.Track.Classes[0], english = document.Track.Classes[1];
    const TLinePlace there = MoveToClass(document.Track, { 0, 0 }, 1);
    EXPECT_EQ(document.Lines(1), "1000 b|1000 a|3000 |9000 d");
    MoveToClass(document.Track, there, 0);
    EXPECT_TRUE(document.Track.Classes[0].Lines == korean.Lines && document.Track.Classes[1].Lines == english.Lines);
}

TEST(LineEditing, ALineBeforeTwoSpeakersStaysAsLongAsItIs)
{
    for (const bool isRemoved : { true, false }) {
        TDocument document("1\n00:00:00,000 --> 00:00:01,000\nx\n\n2\n00:00:01,000 --> 00:00:04,000\na\n\n"
                           "3\n00:00:01,000 --> 00:00:04,000\nb\n");
        if (isRemoved)
            RemoveLine(document.Track, { 0, 2 });
        else
            MoveLine(document.Track, { 0, 2 }, 2000);
        EXPECT_EQ(ShownAt(document.Track, { 900, 1100, 1900 }), "x|a|a");
    }
}
