/*
 * Edits subtitle tracks through TLineHistory as a person would, by adding, typing, splitting,
 * moving, shifting, removing and undoing, and compares what is then seen with what is expected.
 * TEdited loads a text into a track and sends its edits to one history. Type, MoveTo and AddLine
 * hand back the place of the line, and later edits have to use that place, since a line can change
 * its index when times change. ShownAt looks at the track by time, as a viewer does, while Spans
 * lists the stored lines that have words. Many tests run the same two captions through four
 * formats, which write the end of a caption in different ways.
 */
#include "subtitles/LineHistory.h"

#include "subtitles/SubtitleSaving.h"
#include "tests/subtitles/Document.h"

namespace {

// What a person does in the explorer.
struct TEdited {
    std::shared_ptr<TSubtitleTrack> Track = std::make_shared<TSubtitleTrack>(SubtitleLock());
    TLineHistory History;

    // The name "a" has no extension, so the format has to be found from the text itself. A text
    // that can't be loaded fails the test here, but the test still runs on with the track as it
    // is.
    explicit TEdited(const QString& file) { EXPECT_TRUE(Track->LoadFromText(file, "a")); }

    TLinePlace Type(TLinePlace place, const QString& markup) { return History.Type(Track, place, markup, true); }
    TLinePlace MoveTo(TLinePlace place, int start) { return History.MoveTo(Track, place, start); }
    // Add makes an empty row first, and Type then fills it. The place returned is that of the
    // typed line, not the one Add gave.
    TLinePlace AddLine(int start, const QString& words) { return Type(History.Add(Track, 0, start), words); }
    // Its words come behind the first line, and then it gets its time.
    TLinePlace Split(int border) { return MoveTo(Type(History.InsertBehind(Track, { 0, 0 }), "b"), border); }
    void Remove(TLinePlace place) { History.Remove(Track, place); }

    // Gives the words seen at each time, with a bar between them. Nothing seen gives an empty
    // piece, so "a||z" means a, then a pause, then z. Times go in as ms and are asked for in units
    // of 100 ns; the widening comes before the multiplication because an int would overflow from
    // about 215 s on.
    QString ShownAt(std::initializer_list<int> times) const
    {
        QStringList shown;
        for (const int ms : times)
            shown << Track->GetCaptionsAt(int64_t(ms) * 10'000).Text;
        return shown.join(u'|');
    }
    // Rows without words are left out, so a pause between two lines doesn't show up here. A line
    // with no duration prints its start twice, as in "c 20000-20000".
    QString Spans(int index = 0) const // "words start-end ..."
    {
        QStringList all;
        for (const TCaptionLine& line : Track->Classes[size_t(index)].Lines) {
            if (!line.Text.isEmpty())
                all << QString("%1 %2-%3").arg(line.Text).arg(line.Start).arg(line.Start + line.Duration);
        }
        return all.join(u' ');
    }
};

// "a" from 1 to 5 s, "z" from 8 to 9 s.
constexpr const char* formats[] = { "1\n00:00:01,000 --> 00:00:05,000\na\n\n2\n00:00:08,000 --> 00:00:09,000\nz\n",
    "WEBVTT\n\n00:01.000 --> 00:05.000\na\n\n00:08.000 --> 00:09.000\nz\n",
    "<SAMI><SYNC Start=1000><P Class=KRCC>a<SYNC Start=5000><P Class=KRCC>&nbsp;<SYNC Start=8000><P Class=KRCC>z"
    "<SYNC Start=9000><P Class=KRCC>&nbsp;",
    "[00:01.00]a\n[00:05.00]\n[00:08.00]z\n[00:09.00]\n" };

// Korean is class 0 and English class 1, both with lines at 1000-2000 and 3000-4000. The ends are
// written out, so no pause rows are needed to know them.
constexpr const char* twoLanguages = "<SAMI><SYNC Start=1000 End=2000><P Class=KRCC>a<P Class=ENCC>A"
                                     "<SYNC Start=3000 End=4000><P Class=KRCC>b<P Class=ENCC>B";

} // namespace

TEST(LineEditing, MarkupComesBackAsTheSameLineAndLeavesItsTwinAlone)
{
    TEdited edited("<SAMI>\n<SYNC Start=5000 End=6000><P Class=KRCC>first<SYNC Start=5000 End=6000><P "
                   "Class=KRCC>second");
    const TLinePlace twin { 0, 1 };
    // Holds what markup could trip over: a percent sign, a doubled "<" that stands for a single
    // one, letters beyond ASCII, a row break that becomes a carriage return, and a tag that isn't
    // closed.
    edited.Type(twin, "<font color=red>100%d</font> <<한글\nand <b>more");
    const TCaptionLine typed = *LineAt(*edited.Track, twin);
    EXPECT_EQ(typed.Text, "100%d <한글\rand more");
    // Red is 0xFF, so colors hold red in their lowest byte.
    EXPECT_EQ(typed.Styles.front().Color, 0xFFu);

    edited.Type(twin, MarkupOfLine(typed));
    EXPECT_EQ(*LineAt(*edited.Track, twin), typed);
    EXPECT_EQ(LineAt(*edited.Track, { 0, 0 })->Text, "first");
    EXPECT_TRUE(edited.Track->IsChanged());
}

TEST(LineEditing, ShiftedLinesAreFoundAtTheirNewTimes)
{
    TEdited edited(
        "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a<SYNC Start=2000><P Class=KRCC>b<SYNC Start=3000><P Class=KRCC>c");
    // a goes from 1000 to 2500 and b from 2000 to 3500, which puts c, still at 3000, between them.
    // So b is now at index 2. The place { 3, 3 } holds no line and is dropped from the result.
    const TLinePlaces moved = edited.History.Shift(edited.Track, { { 0, 0 }, { 0, 1 }, { 3, 3 } }, 1500);
    EXPECT_TRUE(moved == (TLinePlaces { { 0, 0 }, { 0, 2 } }));
    EXPECT_EQ(edited.ShownAt({ 3200, 3600 }), "c|b");
}

TEST(LineEditing, StepsLeadBackToTheFilesLinesUnlessOthersHaveChanged)
{
    const QString file = "1\n00:00:01,000 --> 00:00:02,000\na\n\n2\n00:00:03,000 --> 00:00:04,000\nb\n";
    TEdited edited(file);
    const std::vector<TCaptionLine> read = edited.Track->Classes[0].Lines;
    const auto isBack = [&] { return edited.Track->Classes[0].Lines == read && !edited.Track->IsChanged(); };
    // Two steps: a is removed, which makes b the line at { 0, 0 }, and b is then shifted from 3000
    // to 8000. Undoing has to go the other way round, first b's time and then a.
    const auto change = [&] {
        edited.Remove({ 0, 0 });
        edited.History.Shift(edited.Track, { { 0, 0 } }, 5000);
    };
    change();
    EXPECT_TRUE(edited.History.Undo(edited.Track) == (TLinePlaces { { 0, 0 } }));
    EXPECT_EQ(edited.History.Undo(edited.Track).size(), 1u);
    // Being back means the same lines and also a track that no longer counts as changed. The third
    // Undo finds no step and gives no places.
    EXPECT_TRUE(isBack() && edited.History.Undo(edited.Track).empty());

    change();
    edited.Track->IsStream = true; // and another line has come
    edited.Track->Classes[0].Lines.push_back({ .Text = "c", .Start = 20'000 });
    // A line that arrived from elsewhere doesn't stop the steps before it from being undone, and
    // it stays where it is.
    EXPECT_TRUE(!edited.History.Undo(edited.Track).empty() && !edited.History.Undo(edited.Track).empty());
    EXPECT_EQ(edited.Spans(), "a 1000-1999 b 3000-3999 c 20000-20000");

    change();
    // Scaling changes the time of every line without the history, so the remembered steps no
    // longer fit and Undo does nothing. b stays at 2 * 8000, with its length of 999 doubled to
    // 1998.
    edited.Track->ScaleTimes(2);
    EXPECT_TRUE(edited.History.Undo(edited.Track).empty());
    EXPECT_EQ(edited.Spans(), "b 16000-17998 c 40000-40000");
}

TEST(LineEditing, StepsLeadBackAlsoWhereTheLinesWereSavedAtOtherTimes)
{
    TEdited edited(twoLanguages);
    edited.Type({ 0, 1 }, "new");
    edited.Remove({ 1, 0 });
    edited.Track->Classes[1].Offset = 500;
    // The history is told of the 250 ms before the track takes on what was written. Undoing then
    // brings lines back at the saved times: the removed A returns at 1000 + 500 + 250 = 1750, and
    // b, which has no class offset, at 3000 + 250 = 3250.
    edited.History.HasShifted(edited.Track, 250);
    TakeWritten(*edited.Track, "a", "", 250, {});
    EXPECT_TRUE(!edited.History.Undo(edited.Track).empty() && !edited.History.Undo(edited.Track).empty());
    EXPECT_EQ(edited.Spans(0), "a 1250-2250 b 3250-4250");
    EXPECT_EQ(edited.Spans(1), "A 1750-2750 B 3750-4750");
}

TEST(LineEditing, ALineOfAnotherLanguageKeepsItsTimeWhereOnlyThatLanguageWasSavedLater)
{
    TEdited edited(twoLanguages);
    const TLinePlace moved = edited.History.MoveToClass(edited.Track, { 0, 1 }, 1);
    edited.Track->Classes[1].Offset = 500;
    edited.History.HasShifted(edited.Track, 0);
    TakeWritten(*edited.Track, "a", "", 0, {});
    // The place from before the save still finds the line. Typing must not bring back its old
    // start of 3000: it has moved by the offset of its new class, like B beside it.
    edited.Type(moved, "new");
    EXPECT_EQ(edited.Spans(1), "A 1500-2500 B 3500-4500 new 3500-4500");
}

TEST(LineEditing, WhatOthersHaveAddedIsStillToBeSavedWhenAStepIsTakenBack)
{
    TEdited edited(formats[0]);
    edited.Type({ 0, 0 }, "new");
    // This line goes past the history, so Undo takes back only "new". The track still counts as
    // changed, because the added line isn't in the file yet.
    SetLineMarkup(*edited.Track, InsertLine(*edited.Track, 0, { .Start = 20'000 }), "typed while it plays", true);
    EXPECT_FALSE(edited.History.Undo(edited.Track).empty());
    EXPECT_EQ(edited.ShownAt({ 2000 }), "a");
    EXPECT_TRUE(edited.Track->IsChanged());
}

TEST(LineEditing, WhatWasDoneToALineStaysWhenAnotherOneInItsPlaceIsEdited)
{
    // The same edit is made twice at the same places, with a change in between that puts other
    // lines there. The history must not take the second edit for a continuation of the first.
    constexpr void (*edits[])(TEdited&, const TLinePlaces&) = {
        [](TEdited& edited, const TLinePlaces& rows) { edited.Type(rows[0], "new"); },
        [](TEdited& edited, const TLinePlaces& rows) {
            edited.MoveTo(rows[0], LineAt(*edited.Track, rows[0])->Start + 100);
        },
        [](TEdited& edited, const TLinePlaces& rows) { edited.History.Shift(edited.Track, rows, 500); },
    };
    // Either the two classes change their order, or x and y push a and b from indexes 0 and 1 to 2
    // and 3.
    constexpr void (*changes[])(TSubtitleTrack&) = {
        [](TSubtitleTrack& track) { MoveClass(track, 0, 1); },
        [](TSubtitleTrack& track) { // lines have come in
            track.IsStream = true;
            auto& lines = track.Classes[0].Lines;
            lines.insert(lines.begin(), { { .Text = "x", .Start = 100 }, { .Text = "y", .Start = 400 } });
        },
    };
    for (const auto& edit : edits) {
        for (const auto& change : changes) {
            TEdited edited(twoLanguages);
            const TLinePlaces rows { { 0, 0 }, { 0, 1 } };
            edit(edited, rows);
            const std::vector<TCaptionLine> changed = edited.Track->Classes[0].Lines;
            change(*edited.Track);
            edit(edited, rows);
            const auto isThere = [&](const TCaptionClassList& list) {
                // A search without success gives an empty range, so equal sizes mean that the
                // lines stand in this class one after another, just as the first edit left them.
                return std::ranges::search(list.Lines, changed).size() == changed.size();
            };
            EXPECT_TRUE(std::ranges::any_of(edited.Track->Classes, isThere))
                << (edited.Spans(0) + " | " + edited.Spans(1)).toStdString();
            EXPECT_FALSE(edited.History.Undo(edited.Track).empty());
            const TLinePlaces back = edited.History.Undo(edited.Track);
            // The first Undo took back the second edit, this one the first. A shift returns both
            // of its rows; typing and moving return one, which must be a again, wherever it is by
            // now.
            EXPECT_TRUE(back.size() == 2 || LineAt(*edited.Track, back.at(0))->Text == u"a");
        }
    }
}

TEST(LineEditing, WhoAddsALineAndRegretsItHasChangedNothing)
{
    for (const char* file : formats) {
        for (const bool isInserted : { true, false }) {
            SCOPED_TRACE(file);
            TEdited edited(file);
            const std::vector<TCaptionLine> read = edited.Track->Classes[0].Lines;
            const auto isAsRead = [&] { return edited.Track->Classes[0].Lines == read && !edited.Track->IsChanged(); };
            TLinePlace line = isInserted ? edited.History.InsertBehind(edited.Track, { 0, 0 })
                                         : edited.History.Add(edited.Track, 0, 3000);
            // A row without words covers nothing: a is still seen on both sides of 3000.
            EXPECT_EQ(edited.ShownAt({ 2000, 4000 }), "a|a");
            line = edited.Type(line, "o");
            line = edited.Type(line, "oops");
            EXPECT_EQ(edited.ShownAt({ 4000, 5100 }), "oops|");
            edited.Remove(line);
            EXPECT_TRUE(isAsRead());
            // Three steps lead back: the removal, the typing and the new row. "o" and "oops" were
            // typed into the same row and are taken back together.
            for (const char* back : { "oops|", "a|", "a|" }) {
                EXPECT_FALSE(edited.History.Undo(edited.Track).empty());
                EXPECT_EQ(edited.ShownAt({ 4000, 5100 }), back);
            }
            EXPECT_TRUE(isAsRead() && edited.History.Undo(edited.Track).empty());

            line = edited.AddLine(3000, "oops");
            // The rows are now a, oops, a pause, z and a pause, so the last but one of five is z.
            // Once oops is gone, z is at index 2, where it gets its old word back.
            edited.Type({ 0, int(edited.Track->Classes[0].Lines.size()) - 2 }, "corrected");
            edited.Remove(line);
            EXPECT_EQ(edited.ShownAt({ 4000, 5100, 8100 }), "a||corrected");
            edited.Type({ 0, 2 }, "z");
            EXPECT_TRUE(edited.Track->Classes[0].Lines == read);
        }
    }
}

TEST(LineEditing, AnInsertedLineTakesThePlaceOfTheOneBefore)
{
    TEdited edited("<SAMI><SYNC Start=1000><P Class=KRCC>old<SYNC Start=5000><P Class=KRCC>z");
    // The inserted line begins 1 ms after the one before, at 1001. As old has no end of its own,
    // its removal leaves no pause row either, and two lines remain.
    edited.Type(edited.History.InsertBehind(edited.Track, { 0, 0 }), "new");
    edited.Remove({ 0, 0 });
    EXPECT_EQ(edited.Spans(), "new 1001-1001 z 5000-5000");
    EXPECT_EQ(edited.Track->Classes[0].Lines.size(), 2u);
}

TEST(LineEditing, SplitAndMergedLinesShareTheirTimeInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TEdited edited(file);
        const size_t before = edited.Track->Classes[0].Lines.size();
        TLinePlace half = edited.Split(2500);
        // Wherever the border goes, the second half keeps its end at 5000 and the first half ends
        // where the second begins.
        for (const int border : { 3000, 4000, 2000 }) {
            half = edited.MoveTo(half, border);
            EXPECT_EQ(edited.ShownAt({ border - 100, border + 100, 4900, 5100 }), "a|b|b|");
        }
        // The first line now holds the word of the second, though in another case and with a sign
        // behind it. That makes the removal a merge, so the first line takes over the time up to
        // 5000 instead of leaving a pause.
        edited.Type({ 0, 0 }, "a,\nB!");
        edited.Remove(half);
        EXPECT_EQ(edited.ShownAt({ 1900, 4900, 5100 }), "a,\rB!|a,\rB!|");
        EXPECT_EQ(edited.Track->Classes[0].Lines.size(), before);
    }
}

TEST(LineEditing, ALineThatGoesLeavesAPauseInEveryFormat)
{
    for (const char* file : formats) {
        for (const bool isRemoved : { true, false }) {
            SCOPED_TRACE(file);
            TEdited edited(file);
            const TLinePlace half = edited.Split(3000);
            TLineHistory later; // the explorer is opened again
            if (isRemoved)
                later.Remove(edited.Track, half);
            else
                later.MoveTo(edited.Track, half, 20'000);
            // The first half must not grow back over the time of the line that left. A new history
            // knows nothing of the split, so this has to follow from the track alone.
            EXPECT_EQ(edited.ShownAt({ 2900, 3100, 7900, 8100, 9100 }), "a|||z|");
        }
    }
}

TEST(LineEditing, AMovedLineKeepsItsLengthInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TEdited edited(file);
        edited.MoveTo({ 0, 0 }, 20'000);
        // a lasts 4 s, so it is seen until 24'000 at its new place and no longer at its old one.
        EXPECT_EQ(edited.ShownAt({ 1900, 8100, 9100, 20'100, 23'900, 24'100 }), "|z||a|a|");
    }
}

TEST(LineEditing, ShiftedLinesTakeTheirEndsAlongInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TEdited edited(file);
        // a now runs from 3500 to 7500 and still ends before z at 8000, so the pause between them
        // stays.
        edited.History.Shift(edited.Track, { { 0, 0 } }, 2500);
        EXPECT_EQ(edited.ShownAt({ 3400, 3600, 5100, 7400, 7600, 8100 }), "|a|a|a||z");
    }
}

TEST(LineEditing, ABlankLineMovesTheEndOfTheOneBeforeInEveryFormat)
{
    for (const char* file : formats) {
        SCOPED_TRACE(file);
        TEdited edited(file);
        for (const int end : { 6500, 3000, 7000 }) {
            // Index 1 is the pause row behind a. Its start is the end of a, and it can go either
            // way.
            edited.MoveTo({ 0, 1 }, end);
            EXPECT_EQ(edited.ShownAt({ end - 100, end + 100, 8100 }), "a||z");
        }
    }
}

TEST(LineEditing, ALineThatIsAddedInALongPauseEndsBeforeTheNext)
{
    TEdited edited("1\n00:00:01,000 --> 00:00:05,000\na\n\n2\n00:01:00,000 --> 00:01:09,000\nz\n");
    edited.AddLine(20'000, "new");
    edited.AddLine(57'000, "near");
    // "new" is gone by 26'000 although nothing follows it for half a minute, and "near", added 3 s
    // before z, is no longer seen once z begins.
    EXPECT_EQ(edited.ShownAt({ 4000, 19'000, 21'000, 26'000, 58'000, 61'000 }), "a||new||near|z");
}

// Carelessly made files let a line begin a moment before the last one ends.
TEST(LineEditing, AMergedLineLastsAlsoWhereTheNextOneBeginsTooSoon)
{
    TEdited edited("1\n00:00:01,000 --> 00:00:03,000\na\n\n2\n00:00:03,000 --> 00:00:05,000\nb\n\n"
                   "3\n00:00:04,950 --> 00:00:06,000\nc\n");
    // c begins at 4950 and b ends at 5000, so the two overlap by 50 ms. The merged line must still
    // reach up to c.
    edited.Type({ 0, 1 }, "new");
    edited.Type({ 0, 0 }, "a new");
    edited.Remove({ 0, 1 });
    EXPECT_EQ(edited.ShownAt({ 2900, 4900, 5100 }), "a new|a new|c");
}

TEST(LineEditing, LettersWithinAnotherWordMergeNoLines)
{
    TEdited edited("1\n00:00:01,000 --> 00:00:03,000\nHello\n\n2\n00:00:03,000 --> 00:00:05,000\nOh\n");
    // "Oh" is found inside "John" only as letters, not as a word. Its removal is therefore no
    // merge, and its time becomes a pause.
    edited.Type({ 0, 0 }, "Hello John");
    edited.Remove({ 0, 1 });
    EXPECT_EQ(edited.ShownAt({ 2900, 4000 }), "Hello John|");
}

// A sign stands above two lines, the first of which has a second speaker.
TEST(LineEditing, LinesThatStandTogetherAreNotCutByOthers)
{
    TEdited edited("1\n00:00:00,500 --> 00:00:20,000\nsign\n\n2\n00:00:01,000 --> 00:00:04,000\na\n\n"
                   "3\n00:00:02,000 --> 00:00:04,000\nb\n\n4\n00:00:08,000 --> 00:00:10,000\nc\n");
    edited.AddLine(6000, "new");
    EXPECT_EQ(edited.Spans(), "sign 500-19999 a 1000-3999 b 2000-3999 new 6000-7999 c 8000-9999");
    // b keeps its length of 1999 when it moves, and neither the sign nor a, which are seen at the
    // same time, gets shorter.
    edited.MoveTo({ 0, 2 }, 1500);
    EXPECT_EQ(edited.Spans(), "sign 500-19999 a 1000-3999 b 1500-3499 new 6000-7999 c 8000-9999");
    // Inside c the new line cuts it at 9000 and takes the rest of its time. A line that begins
    // together with c, like e, shares c's time instead.
    edited.AddLine(9000, "d");
    edited.AddLine(8000, "e");
    EXPECT_EQ(
        edited.Spans(), "sign 500-19999 a 1000-3999 b 1500-3499 new 6000-7999 c 8000-8999 e 8000-8999 d 9000-9999");
}

TEST(LineEditing, ALineThatPassesThroughAnotherLanguageChangesNoOther)
{
    TEdited edited("<SAMI><SYNC Start=1000><P Class=KRCC>a<P Class=ENCC>b<SYNC Start=3000><P Class=KRCC>&nbsp;"
                   "<P Class=ENCC>&nbsp;<SYNC Start=9000><P Class=KRCC>c<P Class=ENCC>d");
    const std::vector<TCaptionClassList> read = edited.Track->Classes;
    const TLinePlace there = edited.History.MoveToClass(edited.Track, { 0, 0 }, 1);
    // a comes behind b, which has the same start. On the way back both classes must equal what was
    // read, including the pause rows that Spans leaves out.
    EXPECT_EQ(edited.Spans(1), "b 1000-1000 a 1000-1000 d 9000-9000");
    edited.History.MoveToClass(edited.Track, there, 0);
    EXPECT_TRUE(edited.Track->Classes[0].Lines == read[0].Lines && edited.Track->Classes[1].Lines == read[1].Lines);
}

TEST(LineEditing, ALineBeforeTwoSpeakersStaysAsLongAsItIs)
{
    for (const bool isRemoved : { true, false }) {
        TEdited edited("1\n00:00:00,000 --> 00:00:01,000\nx\n\n2\n00:00:01,000 --> 00:00:04,000\na\n\n"
                       "3\n00:00:01,000 --> 00:00:04,000\nb\n");
        if (isRemoved)
            edited.Remove({ 0, 2 });
        else
            edited.MoveTo({ 0, 2 }, 2000);
        // x ends at 1000 because a still begins there, whether b is gone or only begins later.
        EXPECT_EQ(edited.ShownAt({ 900, 1100, 1900 }), "x|a|a");
    }
}
