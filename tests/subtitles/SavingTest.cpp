#include "subtitles/SubtitleSaving.h"

#include "tests/Media.h"
#include "tests/subtitles/Document.h"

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
    const TDocument back(DecodeSubtitleText(SubtitleAsSami(original.Track, 250), "CP1252"));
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
        const QByteArray sami = SubtitleAsSami(document.Track, 0);
        EXPECT_TRUE(sami.startsWith(fits ? "<SAMI>" : "\xEF\xBB\xBF<SAMI>"));
        const QString option = fits ? "-sub_charenc " + codePage : "";
        const QString read = Shell("ffmpeg -v error " + option + " -i - -f srt -", sami);
        EXPECT_EQ(read.section(u'\n', 2).trimmed(), text);
    }
}

TEST(Saving, AShiftMovesStartsAndEndsAndNothingElse)
{
    const TDocument original(
        "<SAMI>\n<sync start= 1500 End=\"2000\"><P Class=KRCC>start=5<SYNC Start=3000>b\n<SYNC Start=100>c");
    EXPECT_EQ(DecodeSubtitleText(SubtitleSource(original.Track, -250), {}),
        "<SAMI>\r\n<sync start=1250 End=\"1750\"><P Class=KRCC>start=5<SYNC Start=2750>b\r\n<SYNC Start=0>c\r\n");

    const TDocument subRip("1\n00:01:05,000 --> 00:01:07,000\none\ntwo\n");
    EXPECT_EQ(DecodeSubtitleText(SubtitleAsTextList(subRip.Track), {}), "00:01:05  one two\r\n");
    const TDocument back(DecodeSubtitleText(SubtitleSource(subRip.Track, 500), {}));
    EXPECT_EQ(back.Track.Classes.at(0).Lines.at(0).Start, 65500);
    EXPECT_EQ(back.Track.Classes.at(0).Lines.at(0).Duration, subRip.Track.Classes.at(0).Lines.at(0).Duration);
}
