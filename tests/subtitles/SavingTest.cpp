#include "subtitles/ReadingBack.h"

#include "platform/text/Files.h"
#include "subtitles/LineEditing.h"
#include "tests/Media.h"
#include "tests/subtitles/Document.h"

#include <QStringEncoder>

namespace {

QString Saved(const TSubtitleTrack& track, TSubtitleFormat format, int shift = 0)
{
    return DecodeSubtitleText(SubtitleFile(track, format, shift, TSubtitleText::AsRead), track.CodePage);
}

} // namespace

TEST(Saving, RebuiltSamiReadsBackAsItWas)
{
    TDocument original("<SAMI>\n<SYNC Start=1000 End=2500><P Class=KRCC>"
                       "<font color=red>a<b>b</b><font face=Arial>c</font></font><i>d</i><br>"
                       "<ruby>漢<rt>かん</rt></ruby><ruby>字<rt>じ</rt></ruby>\n<SYNC Start=4000><P Class=ENCC>x");
    original.Track.CodePage = "CP1252";
    auto& lines = original.Track.Classes.at(0).Lines;
    for (const QString text : { "<b> isn't bold", "a << b >> c", "1 < 2 > 0", "&lt; &amp; &#65; R&D &", "<!-- x -->",
             ">", "가1😀", "x<가> a<\rb </ <? <", "x&nbsp &Quot; &AMP;" }) {
        TCaptionLine line { text, lines.back().Start + 5000, 0, TCaptionStyleList(size_t(text.size())) };
        line.Styles[0].Flags = TCaptionStyle::Bold;
        lines.push_back(line);
    }
    const TDocument back(SubtitleAsSami(original.Track, 250));
    ASSERT_EQ(back.Names(), "KRCC ENCC");
    EXPECT_EQ(back.Lines(1), "4250 x");
    const auto& read = back.Track.Classes[0].Lines;
    ASSERT_EQ(read.size(), lines.size());
    for (size_t i = 0; i < lines.size(); i++) {
        EXPECT_EQ(read[i].Text, lines[i].Text);
        EXPECT_EQ(read[i].Start, lines[i].Start + 250);
        EXPECT_EQ(read[i].Duration, lines[i].Duration);
    }
    EXPECT_TRUE(read[0].Styles == lines[0].Styles);
}

// A language that has lost its last line, and a line that ends before the film.
TEST(Saving, ADraftBringsBackWhatAPersonHasDone)
{
    TDocument original("<SAMI>\n<SYNC Start=1000 End=2000><P Class=KRCC>a\n<SYNC Start=1000><P Class=ENCC>b");
    RemoveLine(original.Track, { 1, 0 });
    ShiftLines(original.Track, { { 0, 0 } }, -2000);
    const TDocument back(SubtitleAsSami(original.Track, 0, true), { .IsDraft = true });
    ASSERT_EQ(back.Names(), "KRCC ENCC");
    EXPECT_EQ(back.Lines(0), "-1000 a");
    EXPECT_EQ(back.Track.Classes[0].Lines[0].Duration, 1000);
    EXPECT_EQ(back.Track.GetCaptionsAt(15'000'000, false, 1).Text, "");
}

TEST(Saving, OtherProgramsReadRebuiltSami)
{
    const struct {
        QString Text;
        QByteArray CodePage;
        bool Fits;
    } cases[] = {
        { "Q&A <괴물> 5% <3", "CP949", true },
        { "Q&A <괴물> 5% <3", "CP1252", false },
        { "déjà vu", "CP1252", true },
        { "괴물 😀", "CP949", false },
    };
    for (const auto& [text, codePage, fits] : cases) {
        TDocument document("<SAMI>\n<SYNC Start=1000><P Class=KRCC>x");
        document.Track.CodePage = codePage;
        document.Track.Classes.at(0).Lines = { { text, 1000 } };
        const QByteArray sami = SubtitleFile(document.Track, TSubtitleFormat::Sami, 0, TSubtitleText::Rebuilt);
        EXPECT_TRUE(sami.startsWith(fits ? "<SAMI>" : "\xEF\xBB\xBF<SAMI>"));
        const QString option = fits ? "-sub_charenc " + codePage : "";
        const QString read = Shell("ffmpeg -v error " + option + " -i - -f srt -", sami);
        EXPECT_EQ(read.section(u'\n', 2).trimmed(), text);
    }
}

TEST(Saving, AShiftMovesStartsAndEndsAndNothingElse)
{
    const TDocument sami(
        "<SAMI>\n<sync start= 1500 End=\"2000\"><P Class=KRCC ID=x>start=5<SYNC Start=3000>b\n<SYNC Start=100>c");
    EXPECT_EQ(Saved(sami.Track, TSubtitleFormat::Sami, -50),
        "<SAMI>\n<sync start= 1450 End=\"1950\"><P Class=KRCC ID=x>start=5<SYNC Start=2950>b\n<SYNC Start=50>c");

    const TDocument subRip("7\n00:01:05,000 --> 00:01:07,000 X1:5\n{\\b1}one\ntwo\n");
    EXPECT_EQ(
        Saved(subRip.Track, TSubtitleFormat::SubRip, 500), "7\n00:01:05,500 --> 00:01:07,500 X1:5\n{\\b1}one\ntwo\n");
    EXPECT_EQ(Saved(subRip.Track, TSubtitleFormat::TextList), "00:01:05  one two\n");
    TDocument atTheTop("1\n00:00:01,000 --> 00:00:02,000\na\n");
    atTheTop.Track.Classes.at(0).Lines.at(0).Styles.at(0).Flags = 8 << 4 | TCaptionStyle::Bold;
    EXPECT_EQ(SubtitleAsSubRip(atTheTop.Track, 0), "1\r\n00:00:01,000 --> 00:00:02,000\r\n{\\an8}<b>a</b>\r\n\r\n");

    const TDocument back(Saved(subRip.Track, TSubtitleFormat::Sami, 500));
    EXPECT_EQ(back.Track.Classes.at(0).Lines.at(0).Start, 65500);
    EXPECT_EQ(back.Track.Classes.at(0).Lines.at(0).Duration, subRip.Track.Classes.at(0).Lines.at(0).Duration);
}

// Each change is made to a document of two classes, to one whose times are clocks, and to SubRip.
TEST(Saving, WhatIsSeenIsWhatIsSaved)
{
    const QString texts[] = {
        "<SAMI>\n<HEAD><STYLE><!--\nP { color: red; }\n.KRCC { Name: Korean; }\n--></STYLE></HEAD>\n<BODY>\n"
        "<SYNC Start=6000><P Class=KRCC>a<i>b</i>\n<P Class=ENCC>x\n<SYNC Start=9000><P Class=KRCC>&nbsp;\n"
        "<SYNC Start=12000><P Class=KRCC>c\n",
        "<SAMI>\n<BODY>\n<SYNC Start=0:00:06><P Class=KRCC>a\n<SYNC Start=9000><P Class=KRCC>b\n",
        "1\n00:00:06,000 --> 00:00:09,000\n<i>a</i>b\n\n2\n00:00:09,100 --> 00:00:12,000\n"
        "<font color=\"#ff0000\">c</font>\nd\n",
    };
    const std::function<void(TSubtitleTrack&)> changes[] = {
        [](TSubtitleTrack& track) { track.ScaleTimes(25 / 23.976); },
        [](TSubtitleTrack& track) { track.Classes[0].Offset = 700; },
        [](TSubtitleTrack& track) {
            SetLineMarkup(track, { 0, 0 }, "new <b>words</b>", true);
        },
        [](TSubtitleTrack& track) {
            ShiftLines(track, { { 0, 0 } }, 1000);
        },
    };
    for (const QString& text : texts) {
        const auto format = text.startsWith(u'<') ? TSubtitleFormat::Sami : TSubtitleFormat::SubRip;
        for (const auto& change : changes) {
            TDocument document(text);
            change(document.Track);
            const TDocument back(Saved(document.Track, format, 250));
            EXPECT_EQ(back.Names(), document.Names());
            EXPECT_EQ(back.Track.DefaultColor, document.Track.DefaultColor);
            for (int i = 0; i < back.Track.GetClassCount(); i++) {
                for (const int64_t ms : { 6000, 6300, 7100, 7300, 8900, 9100, 9600, 10300, 12200, 13500 }) {
                    const auto seen = document.Track.GetCaptionsAt(ms * 10'000, false, i),
                               saved = back.Track.GetCaptionsAt((ms + 250) * 10'000, false, i);
                    EXPECT_EQ(saved.Text, seen.Text) << text.toStdString() << ms;
                    EXPECT_TRUE(saved.Styles == seen.Styles);
                }
            }

            // From then on the file's times are the document's, and saving again changes nothing.
            const QByteArray bytes = SubtitleFile(document.Track, format, 250, TSubtitleText::AsRead);
            TakeWritten(document.Track, "a.smi", bytes, 250, CaptionsIn(document.Track, bytes, 250));
            document.Track.SavedState = document.Track.State;
            EXPECT_EQ(document.Track.Classes[0].Lines[0].Start, back.Track.Classes[0].Lines[0].Start);
            EXPECT_EQ(SubtitleFile(document.Track, format, 0, TSubtitleText::AsRead), bytes);
        }
    }
}

TEST(Saving, AFileKeepsItsEncoding)
{
    const QString words = "1\r\n00:00:01,000 --> 00:00:02,000\r\n서울에서\r\n\r\n";
    const auto utf16 = [](const QString& text) { return QByteArray(QStringEncoder(QStringEncoder::Utf16LE)(text)); };
    const QByteArray files[] = { words.toUtf8(), "\xEF\xBB\xBF" + words.toUtf8(), "\xFF\xFE" + utf16(words),
        Shell("iconv -f UTF-8 -t CP949 -", words.toUtf8()) };
    for (const QByteArray& bytes : files) {
        const QString name = Folder() + "/encoding.srt";
        ASSERT_TRUE(WriteFile(name, bytes));
        TSubtitleTrack track(SubtitleLock());
        ASSERT_TRUE(track.LoadSubtitle(name));
        EXPECT_EQ(SubtitleFile(track, TSubtitleFormat::SubRip, 0, TSubtitleText::AsRead), bytes);
        EXPECT_EQ(SubtitleFile(track, TSubtitleFormat::SubRip, 0, TSubtitleText::Rebuilt), bytes);
    }
}

TEST(Saving, TwoLanguagesInOneFileAreReadAsTheyWereWritten)
{
    const auto file = [](int start, const QStringList& lines) {
        QString text;
        for (int i = 0; i < 20; i++)
            text += SubRipClock(start + i * 3000) + " --> " + SubRipClock(start + i * 3000 + 2000) + "\r\n"
                + lines[i % lines.size()] + "\r\n\r\n";
        return text;
    };
    TDocument document(file(1000,
        { "Hol vagy? Nem látlak.", "Mennünk kell, mert késő lesz.", "Köszönöm, később jövök.", "Őszintén, tűnj el!" }));
    document.Track.Encoding = "ISO-8859-2";
    document.Track.LoadFromText(file(1100,
                                    { "Gdzie jesteś? Nie widzę cię.", "Musimy już iść, bo zaraz będzie za późno.",
                                        "Dziękuję, przyjdę później.", "Co się stało z twoją żoną?" }),
        "b.srt", { .Clear = false, .AddSuffix = true });
    EXPECT_EQ(Saved(document.Track, TSubtitleFormat::Sami, 0), SubtitleAsSami(document.Track, 0));
}

// Lines know the captions that they were read from, and these stand elsewhere in each new file.
TEST(Saving, WhatIsNotShownStaysThroughSeveralSaves)
{
    const QString texts[] = {
        "1\n00:00:01,000 --> 00:00:02,000\na\n\n2\n00:00:03,000 --> 00:00:04,000\n{\\fad(1)}b\n\n3\n00:00:05,000 --> "
        "00:00:06,000\n{\\fad(2)}c\n\n",
        "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a\n<SYNC Start=3000><P Class=KRCC><odd>b\n<SYNC Start=5000><P "
        "Class=KRCC><odd>c\n",
    };
    for (const QString& text : texts) {
        const auto format = text.startsWith(u'<') ? TSubtitleFormat::Sami : TSubtitleFormat::SubRip;
        TDocument document(text);
        TSubtitleTrack& track = document.Track;
        const auto save = [&] {
            track.HasChanged();
            const QByteArray bytes = SubtitleFile(track, format, 0, TSubtitleText::AsRead);
            TakeWritten(track, "a", bytes, 0, CaptionsIn(track, bytes, 0));
            return QString(bytes);
        };
        const auto say = [&](const QString& words, const QString& now) {
            const auto line = std::ranges::find(track.Classes[0].Lines, words, &TCaptionLine::Text);
            line->Text = now;
            line->Styles.resize(size_t(now.size()));
        };
        const auto lines = track.Classes[0].Lines;
        say("a", "other");
        track.Classes[0].Lines.insert(track.Classes[0].Lines.begin(),
            { .Text = "new", .Start = 100, .Duration = 500, .Styles = TCaptionStyleList(3) });
        save();
        say("b", "word");
        EXPECT_TRUE(save().contains(format == TSubtitleFormat::Sami ? "<odd>word\n" : "{\\fad(1)}word\n"));
        track.Classes[0].Lines = lines;
        EXPECT_EQ(save(), text);
    }
}

TEST(Saving, WhatWasMadeFromNothingIsNumberedFromOneEachTime)
{
    TDocument document;
    TSubtitleTrack& track = document.Track;
    track.EnsureClass();
    track.SetClassIndex(0);
    for (const char* words : { "a", "b", "c" }) {
        SetLineMarkup(track, InsertLine(track, 0, { .Start = *words * 1000 }), words, true);
        const QByteArray bytes = SubtitleFile(track, TSubtitleFormat::SubRip, 0, TSubtitleText::AsRead);
        EXPECT_TRUE(bytes.startsWith("1\r\n00:01:37,000 --> ")) << bytes.toStdString();
        TakeWritten(track, "a.srt", bytes, 0, CaptionsIn(track, bytes, 0));
    }
}
