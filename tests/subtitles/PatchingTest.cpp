/*
 * Writes changed tracks back into the bytes of their files and compares the result byte by byte,
 * so that whatever wasn't edited has to stay as it was. Patched does the usual round: it decodes
 * and loads the file, applies a change to the track, and gives the track and the old bytes to
 * PatchedSubtitles. Most cases name a piece of the file and what replaces it, from which the
 * expected file is made. Tests with a history make their edits through TLineHistory, often with
 * several saves from one track. A file that can't take the change has to be refused, which is seen
 * here as the text "can't be written".
 */
#include "subtitles/SubtitlePatching.h"

#include "platform/text/CodePage.h"
#include "subtitles/LineHistory.h"
#include "subtitles/ReadingBack.h"
#include "tests/subtitles/Document.h"

#include <QStringEncoder>

namespace {

// Puts the mark in front, since a whole file is encoded at once. "UTF-8" without a mark goes the
// same way as the code pages, by its name.
QByteArray Encoded(const QString& text, const QByteArray& encoding)
{
    if (encoding == "\xFF\xFE" || encoding == "\xFE\xFF") {
        const auto kind = encoding[0] == '\xFF' ? QStringEncoder::Utf16LE : QStringEncoder::Utf16BE;
        return encoding + QByteArray(QStringEncoder(kind)(text));
    }
    return encoding == "\xEF\xBB\xBF" ? encoding + text.toUtf8() : BytesInCodePage(text, encoding);
}

// Such strings are shown as text.
std::string Shown(const QByteArray& bytes) { return bytes.toStdString(); }

using TChange = std::function<void(TSubtitleTrack&)>;

// The name says "a.srt" for every format, so the format has to be found from the text. The lock is
// declared before the track and so outlives it.
QByteArray Patched(const QByteArray& file, int shift, const TChange& change = {})
{
    std::recursive_mutex lock;
    TSubtitleTrack track(lock);
    EXPECT_TRUE(track.LoadFromText(DecodeSubtitleText(file, {}), "a.srt"));
    if (change)
        change(track);
    // A refusal becomes a text that none of the files contains, so it can be compared like any
    // other result.
    return PatchedSubtitles(track, file, shift).value_or("can't be written");
}

// Gives the first line of the first class that contains the words, in the same case. If there is
// none, the result is the number of lines, which is no place of a line, so the words have to be
// there.
int LineSaying(const TSubtitleTrack& track, const QString& words)
{
    const auto& lines = track.Classes[0].Lines;
    const auto found = std::ranges::find_if(lines, [&](const TCaptionLine& line) { return line.Text.contains(words); });
    return int(found - lines.begin());
}

// The history knows a track as long as somebody owns it.
TLineHistory::TTrack Shared(TSubtitleTrack& track)
{
    // The track belongs to the caller, often on its stack, so the pointer must not delete it. It
    // has to be kept for as long as the history is used, because it is the owner that the history
    // looks for.
    return { &track, [](const TSubtitleTrack*) {} };
}

} // namespace

// Each change is a piece of the file and what stands there afterwards.
TEST(Patching, AShiftChangesTheTimesAndNoOtherByte)
{
    // The times stand in as many forms as there are formats, and each has to keep its own: one
    // digit for the hour stays one digit, and a shift of 1000 ms is 25 pictures or 10 tenths of a
    // second. Times inside the words move along, but those in notes and comment rows don't.
    const struct {
        QString File;
        int Shift;
        QList<std::pair<QString, QString>> Changes;
    } cases[] = {
        { "7\r\n00:00:59,900 --> 00:01:02,000  X1:5 Y1:7\r\n<odd>{\\fad(1)}a\tb</odd>\r\n\r\n\r\n9\r\n1:02:03,004 --> "
          "1:02:05,000\r\n - c  \r\n",
            250,
            { { "00:00:59,900", "00:01:00,150" }, { "00:01:02,000", "00:01:02,250" }, { "1:02:03,004", "1:02:03,254" },
                { "1:02:05,000", "1:02:05,250" } } },
        { "WEBVTT\n\nNOTE 00:00:01\n\nintro\n00:59.900 --> 01:02.000 line:10%\n<v Ann>a <01:00.500>b\n", -900,
            { { "00:59.900", "00:59.000" }, { "01:02.000", "01:01.100" }, { "01:00.500", "00:59.600" } } },
        { "[Script Info]\n; 0:00:01.00\n[Events]\nFormat: Layer, Start, End\nComment: "
          "0,0:00:01.00,0:00:02.00,D,,0,0,0,,x\n"
          "Dialogue: 0,0:00:03.10,0:00:04.00,D,,0,0,0,,{\\k20}a{\\pos(1,2)}\n",
            1500,
            { { "0,0:00:01.00,0:00:02.00", "0,0:00:02.50,0:00:03.50" },
                { "0:00:03.10,0:00:04.00", "0:00:04.60,0:00:05.50" } } },
        { "{1}{1}25\n{25}{50}{y:i}a|b\n{75}{100}c\n", 1000,
            { { "{25}{50}", "{50}{75}" }, { "{75}{100}", "{100}{125}" } } },
        { "{1}{1}12,5\n{25}{50}a\n", 2000, { { "{25}{50}", "{50}{75}" } } },
        { "[10][20]a\n[30][40]/b\n", 1000, { { "[10][20]", "[20][30]" }, { "[30][40]", "[40][50]" } } },
        { "[INFORMATION]\n00:00:01.50,00:00:03.00\na[br]b\n\n", 500,
            { { "00:00:01.50,00:00:03.00", "00:00:02.00,00:00:03.50" } } },
        { "[ar:x]\n[00:01.50][00:09.00]a <00:02.00>b\n", 500,
            { { "00:01.50", "00:02.00" }, { "00:09.00", "00:09.50" }, { "<00:02.00>", "<00:02.50>" } } },
        { "0:00:01:a\n0:00:05:b\n", 2000, { { "0:00:01", "0:00:03" }, { "0:00:05", "0:00:07" } } },
        { "<SAMI>\n<BODY>\n<SYNC  Start=1000 End='2000'><P Class=KRCC id=q>a\t&nbsp\n<P Class=ENCC>b<SYNC Start=5000>"
          "<P Class=KRCC>&nbsp;\n</BODY>",
            500, { { "Start=1000 End='2000'", "Start=1500 End='2500'" }, { "Start=5000", "Start=5500" } } },
    };
    for (const auto& [file, shift, changes] : cases) {
        QString expected = file;
        // Each pair replaces the first match in the text as changed so far. That is why <00:02.00>
        // is given with its brackets: the pair before has already put another 00:02.00 in front of
        // it.
        for (const auto& [from, to] : changes)
            expected.replace(expected.indexOf(from), from.size(), to);
        EXPECT_EQ(Shown(Patched(file.toUtf8(), shift)), Shown(expected.toUtf8()));
        // A shift by nothing has to give back the file to the byte.
        EXPECT_EQ(Shown(Patched(file.toUtf8(), 0)), Shown(file.toUtf8()));
    }
    // 300 ms can't be said in whole seconds, and the shift is refused rather than rounded.
    EXPECT_EQ(Patched("0:00:01:a\n0:00:05:b\n", 300), "can't be written"); // it counts seconds
}

TEST(Patching, PicturesAreCountedByTheFilmThatTheFileWasReadFor)
{
    // No row gives the rate, so it comes from the film. The last caption lies an hour in, where
    // counting 24 pictures a second instead of 24000 / 1001 would be wrong by 3.6 s.
    const QByteArray file = "{24}{120}{y:i}a|b\r\n{240}{480}old\r\n{86400}{86520}c\r\n",
                     corrected = QByteArray(file).replace("old", "new");
    // With the same rate only the word changes. A file made for half the rate has its times
    // doubled, so picture 24 becomes 48.
    const struct {
        double MadeFor;
        QByteArray Saved;
    } cases[] = {
        { 24000 / 1001.0, corrected },
        { 12000 / 1001.0, "{48}{240}{y:i}a|b\r\n{480}{960}new\r\n{172800}{173040}c\r\n" },
    };
    for (const auto& [madeFor, saved] : cases) {
        // Set again for each case, because the change below leaves it at 25.
        SubtitleFrameRate = 24000 / 1001.0;
        const auto correct = [madeFor](TSubtitleTrack& track) {
            SetLineMarkup(track, { 0, LineSaying(track, "old") }, "new", true);
            track.ConvertFrameRate(madeFor, SubtitleFrameRate);
            // This happens after loading and before writing, so the pictures have to be counted at
            // the rate the file was read with, not at the current one.
            SubtitleFrameRate = 25; // another film is open by now
        };
        EXPECT_EQ(Shown(Patched(file, 0, correct)), Shown(saved));
    }
}

TEST(Patching, ATypedLineEndsTheOneThatWasLastInTheFile)
{
    const auto type = [](TSubtitleTrack& track) {
        // Only the first line is left, and with no duration it has no end of its own any more.
        track.Classes[0].Lines = { track.Classes[0].Lines[0] };
        track.Classes[0].Lines[0].Duration = 0; // it was typed too
        SetLineMarkup(track, InsertLine(track, 0, { .Start = 3000 }), "b", true);
    };
    // The old line now ends where the new one begins, not at its 6000 in the file. Nothing follows
    // the new one, so it lasts 5 s, from 3000 to 8000.
    EXPECT_EQ(Shown(Patched("1\n00:00:01,000 --> 00:00:06,000\na\n\n", 0, type)),
        "1\n00:00:01,000 --> 00:00:03,000\na\n\n2\n00:00:03,000 --> 00:00:08,000\nb\n\n");
}

TEST(Patching, OneCorrectedLineChangesNoOtherInAnyEncoding)
{
    // The sentences stand in the captions beside the edited one. If their bytes were decoded or
    // encoded wrongly on the way, the comparison would show it.
    const std::pair<QByteArray, QString> encodings[] = {
        { "\xEF\xBB\xBF", "서울에서 😀" },
        { "\xFF\xFE", "서울에서 😀" },
        { "\xFE\xFF", "서울에서 😀" },
        { "UTF-8", "서울에서 😀" },
        { "CP949", "똠방각하가 오늘 저녁에 돌아온다고 합니다" },
        { "CP932", "どこにいるの？見えないよ。もう行かなきゃ。" },
        { "CP950", "別擔心，一切都會好的。你說什麼？這是我的車。" },
        { "CP936", "你在哪里？我找不到你。我们得走了，他们来了。" },
        { "CP1250", "Gdzie jesteś? Nie widzę cię. Musimy już iść, bo zaraz będzie za późno." },
        { "ISO-8859-2", "Gdzie jesteś? Nie widzę cię. Musimy już iść, bo zaraz będzie za późno." },
        { "CP1251", "Где ты был вчера вечером? Я остался дома, на улице шёл дождь." },
        { "KOI8-R", "Где ты был вчера вечером? Я остался дома, на улице шёл дождь." },
        { "CP1252", "“Où est-elle ?” Je l’ai vue hier, à côté de la gare. Ça m’étonne…" },
    };
    // An empty change stands for the usual correction of "old". %1 takes the sentence, in the file
    // as well as in the two pieces.
    const struct {
        QString File;
        TChange Change;
        QString From, To;
    } cases[] = {
        { "3\r\n00:00:01,000 --> 00:00:02,000 X1:5\r\n<odd>{\\fad(1)}%1\t-</odd>\r\n\r\n\r\n4\r\n00:00:03,000 --> "
          "00:00:04,000\r\nold <i>words</i>\r\n\r\n5\r\n00:00:05,000 --> 00:00:06,000\r\n{x} %1",
            {}, "old <i>words</i>", "new <b>ones</b>" },
        { "WEBVTT\n\n00:01.000 --> 00:02.000 line:0\n<c.odd>%1</c>\n\nname\n00:03.000 --> 00:04.000\n \nold words\n",
            {}, "old words", "new <b>ones</b>" },
        { "<SAMI>\r\n<BODY>\r\n<SYNC Start=1000><P Class=KRCC><odd>%1\r\n<SYNC Start=2000><P Class=KRCC>&nbsp\r\n<SYNC "
          "Start=3000><P Class=KRCC>\r\nold<br>words\r\n<SYNC Start=4000><P Class=KRCC>&nbsp;\r\n</BODY>",
            {}, "old<br>words", "new <B>ones</B>" },
        { "3\n00:00:01,000 --> 00:00:02,000\n%1\n\n4\n00:00:03,000 --> 00:00:04,000\nold\n\n5\n00:00:05,000 --> "
          "00:00:06,000\n%1\n",
            [](TSubtitleTrack& track) {
                // The whole caption goes, with its number and the blank row behind it. The others
                // keep their numbers 3 and 5.
                RemoveLine(track, { 0, LineSaying(track, "old") });
            },
            "4\n00:00:03,000 --> 00:00:04,000\nold\n\n", "" },
        { "3\n00:00:01,000 --> 00:00:02,000\n%1\n\n4\n00:00:03,000 --> 00:00:04,000\nold\n\n5\n00:00:05,000 --> "
          "00:00:06,000\n%1\n",
            [](TSubtitleTrack& track) {
                // The caption stays between its neighbours, so only its times are rewritten.
                ShiftLines(track, { { 0, LineSaying(track, "old") } }, 200);
            },
            "00:00:03,000 --> 00:00:04,000", "00:00:03,200 --> 00:00:04,200" },
        { "4\n00:00:03,000 --> 00:00:04,000\n{x}old\n\n5\n00:00:05,000 --> 00:00:06,000\n%1\n",
            [](TSubtitleTrack& track) {
                // 3000 + 6000 puts the line behind the next caption, so its block moves there as
                // well. It takes its code {x} along, but gets the number 3, as there are two
                // captions already.
                ShiftLines(track, { { 0, LineSaying(track, "old") } }, 6000);
            },
            "4\n00:00:03,000 --> 00:00:04,000\n{x}old\n\n5\n00:00:05,000 --> 00:00:06,000\n%1\n",
            "5\n00:00:05,000 --> 00:00:06,000\n%1\n\n3\n00:00:09,000 --> 00:00:10,000\n{x}old\n\n" },
        { "3\n00:00:01,000 --> 00:00:02,000\n%1\n\n5\n00:00:05,000 --> 00:00:06,000\n%1\n",
            [](TSubtitleTrack& track) { SetLineMarkup(track, InsertLine(track, 0, { .Start = 3000 }), "new", true); },
            "5\n00:00:05,000", "3\n00:00:03,000 --> 00:00:05,000\nnew\n\n5\n00:00:05,000" },
        { "[ar:old]\r\n[00:01.50]%1\r\n\r\n [00:03.00] old words \r\n[00:05.00]\r\n[00:07.00]%1",
            [](TSubtitleTrack& track) {
                // Only the words are replaced. The spaces around them stay, and so does the "old"
                // in the [ar:old] row, which is no caption.
                SetLineMarkup(track, { 0, LineSaying(track, "old") }, "new ones", true);
            },
            "old words", "new ones" },
        { "[00:01.50]%1\n[00:05.00]%1",
            [](TSubtitleTrack& track) { SetLineMarkup(track, InsertLine(track, 0, { .Start = 3000 }), "new", true); },
            "[00:05.00]", "[00:03.00]new\n[00:05.00]" },
    };
    for (const auto& [encoding, words] : encodings) {
        // Some encodings are given by bytes that can't be read in a message, so the trace shows
        // them in hex.
        SCOPED_TRACE(encoding.toHex().data());
        for (const auto& [file, change, from, to] : cases) {
            const QString text = file.arg(words);
            const auto correct = [](TSubtitleTrack& track) {
                SetLineMarkup(track, { 0, LineSaying(track, "old") }, "new <b>ones</b>", true);
            };
            // The expected text is put together first and then encoded whole, so a mark may stand
            // only once, at the front.
            EXPECT_EQ(Shown(Patched(Encoded(text, encoding), 0, change ? change : correct)),
                Shown(
                    Encoded(QString(text).replace(QString(from).replace("%1", words), QString(to).replace("%1", words)),
                        encoding)));
        }
    }
}

// A letter that the file's encoding lacks takes it to UTF-8, unless the file holds bytes that would be lost.
TEST(Patching, ANewLetterNeverCostsAnother)
{
    // The literal is split behind \xC7 because the "a" that follows would be read as another hex
    // digit.
    const QByteArray file = "1\n00:00:01,000 --> 00:00:02,000\nO\xF9 est-elle ? \xC7"
                            "a m'\xE9tonne.\n\n"
                            "2\n00:00:03,000 --> 00:00:04,000\nold\n";
    const auto change = [](TSubtitleTrack& track) { SetLineMarkup(track, { 0, LineSaying(track, "old") }, "♪", true); };
    // CP1252 has no ♪, so the whole file turns to UTF-8 with a mark, and its accented letters have
    // to come along correctly.
    EXPECT_EQ(Patched(file, 0, change), "\xEF\xBB\xBF" + TextFromCodePage(file, "CP1252").replace("old", "♪").toUtf8());
    // Byte 81 stands for no letter in CP1252, so turning the file to UTF-8 would lose it. The file
    // is refused instead.
    EXPECT_EQ(Patched(QByteArray(file).replace("est", "\x81st"), 0, change), "can't be written");
}

// Most programs show them as they stand in a file that counts pictures. Some such files have them all the same.
TEST(Patching, TagsAreWrittenOnlyWhereAFileMayHaveThem)
{
    // The same markup is typed into both files. The first has only the code {y:i}, which doesn't
    // count as a tag; the second already has <i>.
    const auto change = [](TSubtitleTrack& track) { SetLineMarkup(track, { 0, 0 }, "<i>old</i> new", true); };
    EXPECT_EQ(Shown(Patched("{25}{50}{y:i}old\n{75}{100}b\n", 0, change)), "can't be written");
    EXPECT_EQ(Shown(Patched("{25}{50}<i>old</i>\n{75}{100}b\n", 0, change)), "{25}{50}<i>old</i> new\n{75}{100}b\n");
}

// As a person does it: the second half comes behind the first, gets its words, and then its time.
TEST(Patching, SplitAndMergedCaptionsEndInTheFileWhereTheyAreSeenToEnd)
{
    // Each file is given whole and split, so one pair serves both directions. Only the new caption
    // is written in the usual form: in WebVTT its times have hours although the others don't.
    // Where SAMI gives ends, the first half ends at 2999, a moment before the second begins.
    const struct {
        QString Whole, Split;
    } cases[] = {
        { "7\r\n00:00:01,000 --> 00:00:05,000\r\na b\r\n\r\n8\r\n00:00:05,000 --> 00:00:06,000\r\n{x}c\r\n\r\n",
            "7\r\n00:00:01,000 --> 00:00:03,000\r\na\r\n\r\n3\r\n00:00:03,000 --> 00:00:05,000\r\nb\r\n\r\n8\r\n"
            "00:00:05,000 --> 00:00:06,000\r\n{x}c\r\n\r\n" },
        { "WEBVTT\n\n00:01.000 --> 00:05.000\na b\n\n00:09.000 --> 00:10.000 align:left\nc\n",
            "WEBVTT\n\n00:01.000 --> 00:03.000\na\n\n00:00:03.000 --> 00:00:05.000\nb\n\n00:09.000 --> 00:10.000 "
            "align:left\nc\n" },
        { "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a b\n<SYNC Start=5000><P Class=KRCC>&nbsp\n</BODY>",
            "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=3000><P Class=KRCC>\nb\n<SYNC Start=5000><P "
            "Class=KRCC>&nbsp\n</BODY>" },
        { "<SAMI>\n<SYNC Start=1000 End=4999><P Class=KRCC>a b\n<SYNC Start=4999><P Class=KRCC>&nbsp\n</BODY>",
            "<SAMI>\n<SYNC Start=1000 End=2999><P Class=KRCC>a\n<SYNC Start=3000 End=4999><P Class=KRCC>\nb\n<SYNC "
            "Start=4999><P Class=KRCC>&nbsp\n</BODY>" },
    };
    // Each edit uses the place the one before returned. The new line is still at 1001 when it gets
    // its words, and only MoveTo puts the border at 3000.
    const auto split = [](TSubtitleTrack& track) {
        const TLineHistory::TTrack shared = Shared(track);
        TLineHistory history;
        history.Type(shared, { 0, 0 }, "a", true);
        const TLinePlace half = history.Type(shared, history.InsertBehind(shared, { 0, 0 }), "b", true);
        history.MoveTo(shared, half, 3000);
    };
    // "b" is a word of "a b", so removing the second line counts as a merge, and the first gets
    // its end back.
    const auto merge = [](TSubtitleTrack& track) {
        const TLineHistory::TTrack shared = Shared(track);
        TLineHistory history;
        history.Type(shared, { 0, 0 }, "a b", true);
        history.Remove(shared, { 0, 1 });
    };
    for (const auto& [whole, halves] : cases) {
        EXPECT_EQ(Shown(Patched(whole.toUtf8(), 0, split)), Shown(halves.toUtf8()));
        EXPECT_EQ(Shown(Patched(halves.toUtf8(), 0, merge)), Shown(whole.toUtf8()));
        // Split and merged before anything is saved. The two steps have a history each, so the
        // second can't rely on what the first remembers.
        EXPECT_EQ(Shown(Patched(whole.toUtf8(), 0,
                      [&](TSubtitleTrack& track) {
                          split(track);
                          merge(track);
                      })),
            Shown(whole.toUtf8()));
    }
}

TEST(Patching, ALineLastsUntilTheNextWhereAPauseWasTooShortToBeSeen)
{
    // The pause from 2000 to 2300 has no row in the track, so index 1 is b. In the file it would
    // still end a at 2000, although a is seen until b begins, so it has to go when the lines
    // around it are written anew.
    const QString sami = "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=2000><P Class=KRCC>&nbsp;\n<SYNC "
                         "Start=2300><P Class=KRCC>b\n<SYNC Start=5000><P Class=KRCC>&nbsp;\n<SYNC Start=5100><P "
                         "Class=KRCC>c\n</BODY>",
                  lyrics = "[00:01.00]a\n[00:02.00]\n[00:02.30]b\n[00:05.00]\n[00:05.10]c\n",
                  samiPause = "<SYNC Start=2000><P Class=KRCC>&nbsp;\n";
    const TChange merge = [](TSubtitleTrack& track) {
        SetLineMarkup(track, { 0, 0 }, "a b", true);
        // Takes b out of the list directly, without the rules for removing a line. The words of a
        // were set before, and a now has to last until the pause at 5000, which stays.
        track.Classes[0].Lines.erase(track.Classes[0].Lines.begin() + 1);
    };
    const TChange move = [](TSubtitleTrack& track) { MoveLine(track, { 0, 1 }, 3000); };
    // Even where every time changes, the short pause isn't written at 4000. The one from 5000 is,
    // at 10000.
    const TChange stretch = [](TSubtitleTrack& track) { track.ScaleTimes(2); };
    const struct {
        TChange Change;
        QString Sami, Lyrics;
    } cases[] = {
        { merge, QString(sami).remove(samiPause).remove("<SYNC Start=2300><P Class=KRCC>b\n").replace(">a", ">a b"),
            "[00:01.00]a b\n[00:05.00]\n[00:05.10]c\n" },
        { move, QString(sami).remove(samiPause).replace("2300", "3000"),
            "[00:01.00]a\n[00:03.00]b\n[00:05.00]\n[00:05.10]c\n" },
        { stretch,
            "<SAMI>\n<SYNC Start=2000><P Class=KRCC>a\n<SYNC Start=4600><P Class=KRCC>b\n<SYNC Start=10000><P "
            "Class=KRCC>&nbsp;\n<SYNC Start=10200><P Class=KRCC>c\n</BODY>",
            "[00:02.00]a\n[00:04.60]b\n[00:10.00]\n[00:10.20]c\n" },
    };
    for (const auto& [change, savedSami, savedLyrics] : cases) {
        EXPECT_EQ(Shown(Patched(sami.toUtf8(), 0, change)), Shown(savedSami.toUtf8()));
        EXPECT_EQ(Shown(Patched(lyrics.toUtf8(), 0, change)), Shown(savedLyrics.toUtf8()));
    }
}

// The first is inserted behind a caption, the second added in the midst of it.
TEST(Patching, EmptyRowsTakeNobodysTime)
{
    for (const char* file : { "1\n00:00:01,000 --> 00:00:05,000\na\n\n2\n00:00:08,000 --> 00:00:20,000\nz\n",
             "WEBVTT\n\n00:01.000 --> 00:05.000\na\n\n00:08.000 --> 00:20.000\nz\n",
             "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=5000><P Class=KRCC>&nbsp;\n<SYNC Start=8000><P "
             "Class=KRCC>z\n<SYNC Start=20000><P Class=KRCC>&nbsp;\n</BODY>",
             "[00:01.00]a\n[00:08.00]z\n" }) {
        for (const int start : { 1001, 3000 }) {
            std::recursive_mutex lock;
            TSubtitleTrack track(lock);
            ASSERT_TRUE(track.LoadFromText(file, "a.srt"));
            // In the last file a has no end, so z comes right behind it.
            if (start == 3000 && track.Classes[0].Lines[1].Text == "z")
                continue; // there only such a row can end the caption
            const TLineHistory::TTrack shared = Shared(track);
            TLineHistory history;
            const TLinePlace row =
                start == 1001 ? history.InsertBehind(shared, { 0, 0 }) : history.Add(shared, 0, start);
            // 4 s lies within a and behind both rows, so an empty row that cut a short would be
            // seen here. The file has to come out the same too, though the row is still in the
            // track.
            const auto expectNoChange = [&] {
                EXPECT_EQ(track.GetCaptionsAt(4 * 10'000'000).Text, "a");
                EXPECT_EQ(Shown(PatchedSubtitles(*CopyToSave(track), file, 0).value_or("")), file);
            };
            expectNoChange();
            // With words the row does take over the time, and without them it has to give it back.
            history.Type(shared, row, "typed by mistake", true);
            EXPECT_EQ(track.GetCaptionsAt(4 * 10'000'000).Text, "typed by mistake");
            history.Type(shared, row, "", true);
            expectNoChange();
        }
    }
}

// Who adds lines, types into them and doesn't want them after all.
TEST(Patching, LinesThatAreAddedAndTakenBackLeaveTheFileAsItWas)
{
    // The files differ in how a ends: by a time of its own, by a pause, by the next caption, or
    // directly where z begins. Each of these has to be restored in its own way.
    const char* const files[] = { "1\n00:00:01,000 --> 00:00:20,000\na\n\n",
        "1\n00:00:01,000 --> 00:00:05,000\na\n\n2\n00:00:05,000 --> 00:00:20,000\nz\n",
        "WEBVTT\n\n00:01.000 --> 00:05.000\na\n\n00:08.000 --> 00:20.000\nz\n",
        "<SAMI>\n<SYNC Start=1000 End=5000><P Class=KRCC>a\n<SYNC Start=8000 End=9000><P Class=KRCC>z\n</BODY>",
        "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=5000><P Class=KRCC>&nbsp;\n<SYNC Start=8000><P "
        "Class=KRCC>z\n</BODY>",
        "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=8000><P Class=KRCC>z\n</BODY>",
        "[00:01.00]a\n[00:08.00]z\n", "[00:01.00]a\n[00:05.00]\n[00:08.00]z\n" };
    for (const char* file : files) {
        // Just behind the start of a, in its midst, in or near the pause, and near z or within it.
        for (const int start : { 1001, 3000, 5100, 10'000 }) {
            SCOPED_TRACE(file + std::to_string(start));
            const auto track = std::make_shared<TSubtitleTrack>(SubtitleLock());
            ASSERT_TRUE(track->LoadFromText(file, "a.srt"));
            const auto says = [&] { return Shown(PatchedSubtitles(*CopyToSave(*track), file, 0).value_or("")); };
            TLineHistory history;
            TLinePlace row;
            // Types the first letter and then the whole word, as it comes from a keyboard. The
            // place is taken anew each time, since typing may change it.
            const auto add = [&](int at, const char* words) {
                row = at == 1001 ? history.InsertBehind(track, { 0, 0 }) : history.Add(track, 0, at);
                row = history.Type(track, row, QString(words).first(1), true);
                row = history.Type(track, row, words, true);
            };
            add(start, "oops");
            // Makes sure that the added line really gets into the file, or the comparisons below
            // would prove nothing.
            EXPECT_NE(says(), file);
            history.Type(track, row, "", true);
            EXPECT_FALSE(history.Undo(track).empty());
            EXPECT_EQ(says(), file);

            add(start, "oops");
            // The second line begins 500 ms behind the first and is added, not inserted, whatever
            // the start, as only 1001 stands for inserting.
            add(start + 500, "again");
            // Found by their words, because the place kept in row is that of the last one added.
            history.Remove(track, { 0, LineSaying(*track, "oops") });
            history.Remove(track, { 0, LineSaying(*track, "again") });
            EXPECT_EQ(says(), file);
        }
    }
}

// Codes that aren't shown, words for several times, and a time of two languages.
TEST(Patching, WhatIsTakenBackAfterItWasSavedStandsInTheFileAsBefore)
{
    for (const QByteArray file :
        { "1\n00:00:01,000 --> 00:00:02,000\n{\\pos(1,2)}old {\\k1}word\n\n2\n00:00:03,000 --> "
          "00:00:04,000\n{\\pos(3,4)}b\n\n",
            "[00:01.00][00:09.00]Chorus\n[00:03.00][00:12.00]Oh\n",
            "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a<P Class=ENCC>A\n<SYNC Start=3000><P Class=KRCC>b<P "
            "Class=ENCC>B\n</BODY>" }) {
        const auto track = std::make_shared<TSubtitleTrack>(SubtitleLock());
        ASSERT_TRUE(track->LoadFromText(file, "a"));
        TLineHistory history;
        // Typing and moving are two steps, so each change needs two calls of Undo to go back.
        const auto change = [&](int line) {
            history.Type(track, { 0, line }, "all new", true);
            history.MoveTo(track, { 0, line }, LineAt(*track, { 0, line })->Start + 500);
        };
        change(0);
        const QByteArray once = PatchedSubtitles(*track, file, 0).value_or("");
        change(1);
        const QByteArray twice = PatchedSubtitles(*track, file, 0).value_or("");
        // The track is marked as saved and then told what the file holds now. From here on, the
        // bytes to be patched are those of the second save, not those that were loaded.
        track->SavedState = track->State;
        TakeWritten(*track, "a", twice, 0, CaptionsIn(*track, twice, 0), file);
        EXPECT_EQ(Shown(PatchedSubtitles(*track, twice, 0).value_or("")), Shown(twice));
        // Undoing leads back past the save: first to the file with only the first line changed,
        // then to the one that was loaded, with codes, shared times and classes as they stood,
        // though the saved bytes no longer have them.
        for (const QByteArray& earlier : { once, file }) {
            history.Undo(track);
            history.Undo(track);
            EXPECT_EQ(Shown(PatchedSubtitles(*track, twice, 0).value_or("")), Shown(earlier));
        }
        // The same change once more has to give the same bytes as when it was first made.
        change(0); // and goes on from there
        EXPECT_EQ(Shown(PatchedSubtitles(*track, twice, 0).value_or("")), Shown(once));
    }
}

// What else the file says with a caption, or of others at the same time.
TEST(Patching, PlacesCodesAndSharedTimesKeepNoFileFromBeingSaved)
{
    const QString vtt = "WEBVTT\n\n00:01.000 --> 00:02.000 line:0 align:left\nold\n\n00:03.000 --> 00:04.000\nx\n\n",
                  srt = "1\n00:00:01,000 --> 00:00:02,000\nold\n\n2\n00:00:03,000 --> 00:00:04,000\n{x}\n",
                  sami =
                      "<SAMI>\n<SYNC Start=1000><P Class=KRCC>old<P Class=ENCC>a\n<SYNC Start=3000><P Class=KRCC>b<P "
                      "Class=ENCC>c\n</BODY>";
    // The words are captured as a pointer, which is enough since they are literals.
    const auto says = [](const char* words) {
        return [words](TSubtitleTrack& track) { SetLineMarkup(track, { 0, LineSaying(track, "old") }, words, true); };
    };
    const auto movesTo = [](int start) {
        return [start](TSubtitleTrack& track) { MoveLine(track, { 0, LineSaying(track, "old") }, start); };
    };
    // Typing plain words takes line:0 away but leaves align:left, while words that give a place of
    // their own keep the setting. A line that moves takes both along. In SAMI it leaves the time
    // it shared, so the other language stays at 1000 and the moved words get a time of their own.
    const struct {
        QString File;
        TChange Change;
        QString From, To;
    } cases[] = {
        { vtt, says("new"), " line:0 align:left\nold", " align:left\nnew" },
        { vtt, says("<an 8>new"), "old", "new" },
        { vtt, movesTo(5000), vtt.sliced(8),
            "00:03.000 --> 00:04.000\nx\n\n00:00:05.000 --> 00:00:06.000 line:0 align:left\nold\n\n" },
        { srt, says("{\\an8}a {word}"), "old", "{\\an8}a {word}" },
        { sami, movesTo(1500), "old<P Class=ENCC>a\n", "<P Class=ENCC>a\n<SYNC Start=1500><P Class=KRCC>\nold\n" },
    };
    for (const auto& [file, change, from, to] : cases)
        EXPECT_EQ(Shown(Patched(file.toUtf8(), 0, change)), Shown(QString(file).replace(from, to).toUtf8()));
}

TEST(Patching, WhatIsNotShownStaysWithItsLine)
{
    // Notes, voices, classes, times within the words, comments and codes all stand between or
    // inside the captions, where a caption written from its shown words alone would lose them.
    const QString vtt = "WEBVTT\n\nNOTE a\n\n00:01.000 --> 00:02.000\n<v Ana>R&amp;D <c.loud>old</c> <00:01.500>words\n"
                        "<v Eva>😀\n\nNOTE b\n1\n\nname\n00:03.000 --> 00:04.000\nx\n\nNOTE c\n",
                  srt = "1\n00:00:01,000 --> 00:00:02,000\n{\\fad(1)}<odd x=1>an old</odd> {\\k1}word\n\n",
                  sub = "{25}{50}{y:i}an old|word\n{75}{100}/x\n{125}{150}{C:$0000FF}y\n",
                  sami = "<SAMI>\n<SYNC Start=1000><P Class=KRCC><odd>an old</odd><br>\nword <!-- a -->\n<!-- b -->\n"
                         "<SYNC Start=3000><P Class=KRCC>x\n</BODY>",
                  lyrics = "[00:01.00][00:09.00]Chorus\n[00:03.00]an old word\n[00:03.00]translated\n"
                           "[00:05.00]<00:05.00>one <00:05.50>two\n[00:07.00]Oh\n[00:07.00]Oh\n";
    // Takes the markup the line has now and changes a piece of it, as somebody does who edits the
    // shown text. The rest of the line comes back as it was.
    const auto replace = [](const char* from, const char* to) {
        return [from, to](TSubtitleTrack& track) {
            const TLinePlace place { 0, LineSaying(track, from) };
            SetLineMarkup(track, place, MarkupOfLine(*LineAt(track, place)).replace(from, to), true);
        };
    };
    const auto remove = [](const char* words) {
        return [words](TSubtitleTrack& track) {
            // Erased directly from the list, so the track has to be told that it has changed.
            track.Classes[0].Lines.erase(track.Classes[0].Lines.begin() + LineSaying(track, words));
            track.HasChanged();
        };
    };
    // Where words are added around a tag, the tag stays with the word it was on. In the lyrics,
    // rows with the same time make one line: a line break typed into it becomes another row with
    // that time, and removing the line takes both rows. A note behind a removed caption stays.
    const struct {
        QString File;
        TChange Change;
        QString From, To;
    } cases[] = {
        { vtt, replace("old", "new"), "old", "new" },
        { vtt, replace("D old words", "D, old words and more"), "D <c.loud>old</c> <00:01.500>words",
            "D, <c.loud>old</c> <00:01.500>words and more" },
        { vtt, replace("😀", "😁, she says"), "😀", "😁, she says" },
        { vtt, remove("old"), vtt.sliced(16, vtt.indexOf("NOTE b") - 16), "" },
        { vtt, remove("x"), "name\n00:03.000 --> 00:04.000\nx\n\n", "" },
        { srt, replace("old", "older"), "old", "older" },
        { srt, replace("an ", ""), "an ", "" },
        { sub, replace("old", "new"), "old", "new" },
        { sub, replace("x", "xyz"), "x", "xyz" },
        { sami, replace("word", "new words"), "word", "new words" },
        { sami, remove("old"), "<SYNC Start=1000><P Class=KRCC><odd>an old</odd><br>\nword ", "" },
        { lyrics, replace("old", "new"), "old", "new" },
        { lyrics, replace("lated", "formed"), "lated", "formed" },
        { lyrics, replace("translated", "translated<br>and spoken"), "translated\n",
            "translated\n[00:03.00]and spoken\n" },
        { lyrics, remove("old"), "[00:03.00]an old word\n[00:03.00]translated\n", "" },
        { lyrics, replace("Oh", "Ah"), "Oh", "Ah" },
        { "[00:01.00]{laughs}\n", replace("laughs", "sighs"), "laughs", "sighs" },
    };
    for (const auto& [file, change, from, to] : cases)
        EXPECT_EQ(Shown(Patched(file.toUtf8(), 0, change)), Shown(QString(file).replace(from, to).toUtf8()));
}

// Ends without a start, and words that could be mistaken for the place of another caption.
TEST(Patching, AWordIsCorrectedWhateverStandsBesideIt)
{
    // Edits the line's own markup, so that only the one word differs from what was read.
    const auto replace = [](const char* word) {
        return [word](TSubtitleTrack& track) {
            const TLinePlace place { 0, LineSaying(track, word) };
            SetLineMarkup(track, place, MarkupOfLine(*LineAt(track, place)).replace(word, "new"), true);
        };
    };
    // A row with two times has its second one behind the edited line, and a tag with an end but no
    // start begins no caption. All of it has to stay as it is around the one new word.
    for (const char* file : {
             "[00:01.00][00:05.00]Chorus ~9999999~\n[00:03.00]old\n",
             "[00:01.00][00:05.00]Chorus ~0000001~\n[00:03.00]old\n[00:04.00]~~b~~\n",
             "<SAMI>\n<SYNC Start=1000><P Class=KRCC>old\n<SYNC End=9000>",
             "<SAMI>\n<SYNC End=500 Stop=600><P Class=KRCC>a\n<SYNC Start=1000><P Class=KRCC>old\n<SYNC Stop=9000>\n",
         })
        EXPECT_EQ(Shown(Patched(file, 0, replace("old"))), Shown(QByteArray(file).replace("old", "new")));

    // One of the two stands for another time as well.
    EXPECT_EQ(Shown(Patched("[00:03.00]Oh\n[00:03.00][00:09.00]Oh\n[00:05.00]b\n", 0, replace("Oh"))),
        "[00:03.00]new\n[00:09.00]Oh\n[00:05.00]b\n");
}

TEST(Patching, ALineThatLosesItsWordsIsAPauseForOtherProgramsToo)
{
    const QByteArray file = "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=3000><P Class=KRCC>old\n<SYNC "
                            "Start=5000><P Class=KRCC>b\n</BODY>";
    // The time at 3000 has to stay, with a space as its words. Without it, a would last until b at
    // 5000.
    const auto empty = [](TSubtitleTrack& track) { SetLineMarkup(track, { 0, 1 }, "", true); };
    EXPECT_EQ(Shown(Patched(file, 0, empty)), Shown(QByteArray(file).replace("old", "&nbsp;")));
}

TEST(Patching, EndsOfVersesAreSavedWithTheLyrics)
{
    // The rows without words end the verse before them and are lines of the track too: index 1 is
    // the one at 3 s, index 3 the one at 13 s.
    const QString file = "[00:01.00]One\n[00:03.00]\n[00:10.00]Two\n[00:13.00]\n[00:20.00]Three\n";
    const struct {
        TChange Change;
        QString Saved;
    } cases[] = {
        { [](TSubtitleTrack& track) {
             // The pause at index 3 is shifted along with its verse, so Two keeps its length of 3
             // s.
             ShiftLines(track, { { 0, 2 }, { 0, 3 }, { 0, 4 } }, 2500);
         },
            "[00:01.00]One\n[00:03.00]\n[00:12.50]Two\n[00:15.50]\n[00:22.50]Three\n" },
        { [](TSubtitleTrack& track) {
             MoveLine(track, { 0, 1 }, 6000);
         },
            "[00:01.00]One\n[00:06.00]\n[00:10.00]Two\n[00:13.00]\n[00:20.00]Three\n" },
        { [](TSubtitleTrack& track) {
             // Without its pause, Two lasts until Three begins at 20 s.
             RemoveLine(track, { 0, 3 });
         },
            "[00:01.00]One\n[00:03.00]\n[00:10.00]Two\n[00:20.00]Three\n" },
        { [](TSubtitleTrack& track) { // into another pause
             // 13'000 - 9600 = 3400, where the pause from 3000 already runs. A second one there
             // would say nothing, so it isn't written, and Two loses its end.
             ShiftLines(track, { { 0, 3 } }, -9600);
         },
            "[00:01.00]One\n[00:03.00]\n[00:10.00]Two\n[00:20.00]Three\n" },
        { [](TSubtitleTrack& track) { InsertLine(track, 0, { .Start = 25000 }); },
            "[00:01.00]One\n[00:03.00]\n[00:10.00]Two\n[00:13.00]\n[00:20.00]Three\n[00:25.00]\n" },
    };
    for (const auto& [change, saved] : cases)
        EXPECT_EQ(Shown(Patched(file.toUtf8(), 0, change)), Shown(saved.toUtf8()));
}

// What is seen after each other, and how long it lasts, however coarse the file's times are.
TEST(Patching, LinesBeginAndEndInTheFileAsTheyAreSeen)
{
    // Puts the line into the list directly, with the start and duration given, so the edits' own
    // rules for time don't come in. It goes behind the line that FindLine gives, which keeps the
    // list in order, and has a style for each of its three letters.
    const auto add = [](int start, int duration) {
        return [=](TSubtitleTrack& track) {
            auto& lines = track.Classes[0].Lines;
            const int place = TSubtitleTrack::FindLine(start, lines) + 1;
            lines.insert(lines.begin() + place,
                { .Text = "new", .Start = start, .Duration = duration, .Styles = TCaptionStyleList(3) });
            track.HasChanged();
        };
    };
    // a now ends at 2000, long before b. Lyrics and SAMI without ends need a pause for that; where
    // the file gives an end, only that number changes.
    const TChange endsEarlier = [](TSubtitleTrack& track) {
        track.Classes[0].Lines[0].Duration = 1000;
        track.HasChanged();
    };
    const QString sami = "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=5000><P Class=KRCC>b\n";
    // 1001 ms would round to the same time as a. The new line is therefore written one unit later,
    // at 1.01 s or picture 26, so that it still comes after a. Likewise a start at 1 ms becomes 1
    // tenth, while the end at 3500 is exactly 35.
    const struct {
        QString File;
        TChange Change;
        QString Saved;
    } cases[] = {
        { "[00:01.00]a\n[00:05.00]b\n", add(1001, 0), "[00:01.00]a\n[00:01.01]new\n[00:05.00]b\n" },
        { "{1}{1}25\n{25}{50}a\n{125}{150}b\n", add(1001, 999), "{1}{1}25\n{25}{50}a\n{26}{50}new\n{125}{150}b\n" },
        { "[0][35]a\n[50][60]b\n", add(1, 3499), "[0][35]a\n[1][35]new\n[50][60]b\n" },
        { "[00:01.00]a\n[00:05.00]b\n", endsEarlier, "[00:01.00]a\n[00:02.00]\n[00:05.00]b\n" },
        { sami, endsEarlier, QString(sami).replace("a\n", "a\n<SYNC Start=2000><P Class=KRCC>\n&nbsp;\n") },
        { QString(sami).replace("1000", "1000 End=4000"), endsEarlier, QString(sami).replace("1000", "1000 End=2000") },
        { QString(sami).replace("1000", "1000 End=4000"), add(4500, 3000),
            QString(sami)
                .replace("1000", "1000 End=4000")
                .replace("a\n", "a\n<SYNC Start=4500 End=7500><P Class=KRCC>\nnew\n") },
    };
    for (const auto& [file, change, saved] : cases)
        EXPECT_EQ(Shown(Patched(file.toUtf8(), 0, change)), Shown(saved.toUtf8()));
}

// By the name of its file, all of its lines are in one language, which it calls otherwise itself.
TEST(Patching, NewLinesAndPausesAreInTheLanguageOfTheOthers)
{
    const QByteArray file = "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=2000><P Class=KRCC>&nbsp;\n<SYNC "
                            "Start=9000><P Class=KRCC>b\n</BODY>";
    const auto add = [](TSubtitleTrack& track) {
        // Loads the same text again under a name that gives the language, so the class in the
        // track is KO while the file itself says KRCC.
        track.LoadFromText(QString(track.Source), "film.ko.smi", { .ClassName = "KO" });
        track.FileClass = "KO";
        SetLineMarkup(track, InsertLine(track, 0, { .Start = 4000 }), "new", true);
    };
    const QByteArray saved = Patched(file, 0, add);
    // New lines have to use the name the file uses, or other programs would take them for another
    // language.
    EXPECT_TRUE(saved.contains("<SYNC Start=4000><P Class=KRCC>\nnew\n"));
    EXPECT_FALSE(saved.contains("KO"));
}

TEST(Patching, ALanguageWithoutWordsGetsNoNewLines)
{
    // ENCC comes first in the file but has only a line break. The first class of the track
    // therefore has to be KRCC, and the new line goes there.
    const QByteArray file = "<SAMI>\n<SYNC Start=1000><P Class=ENCC><br>\n<P Class=KRCC>a\n</BODY>";
    const auto add = [](TSubtitleTrack& track) {
        SetLineMarkup(track, InsertLine(track, 0, { .Start = 4000 }), "new", true);
    };
    EXPECT_TRUE(Patched(file, 0, add).contains("<SYNC Start=4000><P Class=KRCC>\nnew\n"));
}

TEST(Patching, PausesOfTwoLanguagesStayHoweverTheyAreWritten)
{
    // Each % becomes the same kind of pause, for both languages. Only "old" may differ afterwards,
    // so the pauses have to keep the form they had.
    for (const char* pause : { "&nbsp;", "<br>", "</P>" }) {
        const QByteArray file = QByteArray("<SAMI>\n<SYNC Start=1000><P Class=KRCC>old\n<P Class=ENCC>A\n"
                                           "<SYNC Start=3000><P Class=KRCC>%\n<P Class=ENCC>%\n"
                                           "<SYNC Start=9000><P Class=KRCC>b\n<P Class=ENCC>B\n"
                                           "<SYNC Start=12000><P Class=KRCC>%\n<P Class=ENCC>%\n</BODY>")
                                    .replace("%", pause);
        const auto change = [](TSubtitleTrack& track) { SetLineMarkup(track, { 0, 0 }, "new", true); };
        EXPECT_EQ(Shown(Patched(file, 0, change)), Shown(QByteArray(file).replace("old", "new")));
    }
}
