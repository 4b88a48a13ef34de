/*
 * Runs small SAMI and USF texts through the parser and the track loader and compares the results
 * as plain strings. Tokens flattens what the parser cuts out, while TDocument loads a whole text
 * and lists a class as "start text" entries joined by '|', with '/' for a break inside a caption.
 * The later tests look at single characters: their styles, the reading of colors and the drawing
 * of colored runs.
 */
#include "tests/subtitles/Document.h"

#include <QImage>
#include <QPainter>

namespace {

// A tag is written with a leading '<' and no closing '>', followed by its attributes, so it can't
// be mistaken for text in the expected strings.
QString Tokens(const QStringList& lines, bool breakAtLineEnd = false)
{
    THTMLParser parser;
    parser.InputLines = lines;
    parser.Parse(breakAtLineEnd);
    QStringList tokens;
    for (const THTMLToken& token : parser.Tokens) {
        QString text = token.IsTag ? "<" + token.Text : token.Text;
        for (const auto& [name, value] : token.Attributes)
            text += " " + name + "=" + value;
        tokens << text;
    }
    return tokens.join('|');
}

} // namespace

TEST(Sami, CutsTagsFromTexts)
{
    // Some cases pin down recovery from bad input: an unclosed comment, quote or tag must not
    // swallow the next SYNC or font. Entities escaped twice are decoded fully, so "&amp;lt;" gives
    // "<", while unsupported ones such as "&copy;" and hexadecimal numbers stay as written.
    const struct {
        QStringList Source;
        QString Tokens;
    } cases[] = {
        { { "<sync Start = 1000 END=\"2 000\"><p>x" }, "<SYNC START=1000 END=2 000|<P|x" },
        { { "a<!--x--><!-- y -->b <!-- c", "d", "e --> f <!-- g", "<SYNC Start=1>" }, "ab  f |<SYNC START=1" },
        { { "&amp;nbsp;&#54620;&#44544;&quot;&#128512;&amp;lt;&copy;" }, " 한글\"😀<&copy;" },
        { { "&#x41;&#65;" }, "&#x41;&#65;" },
        { { "<font color=red>x</font>", "y", "z<br>", "w" }, "<FONT COLOR=red|x|</FONT| y z|<BR|w" },
        { { "<font color=\"#ffff00>x<font face='Arial size=\"2\">y<font color=#ffff00\" face=Arial>z" },
            "<FONT COLOR=#ffff00|x|<FONT FACE=Arial SIZE=2|y|<FONT COLOR=#ffff00 FACE=Arial|z" },
        { { "a <<b>> I <3 you -> <i", "class=x>c" }, "a <b> I <3 you -> |<I CLASS=x|c" },
        { { "a <broken tag", "<SYNC Start=5>b" }, "a |<SYNC START=5|b" },
        { { "a\tb", "<SYNC\tStart=1>" }, "a b |<SYNC START=1" },
        { { "a<br/>b<br />c<a href=http://b/>" }, "a|<BR|b|<BR|c|<A HREF=http://b/" },
    };
    for (const auto& [source, tokens] : cases)
        EXPECT_EQ(Tokens(source), tokens);

    // With breakAtLineEnd each line end gives a BR, but a <br> written right before or after that
    // line end is not counted twice: "y<br>" followed by "z" has one break between them.
    EXPECT_EQ(Tokens({ "<font color=red>x</font>", "y" }, true), "<FONT COLOR=red|x|</FONT|<BR|y|<BR");
    EXPECT_EQ(Tokens({ "x", "y<br>", "z", "<br>w" }, true), "x|<BR|y|<BR|z|<BR|w|<BR");
}

TEST(Sami, EscapedTextComesBack)
{
    for (const QString text : { "a < b > c", ">> Hello", "<<3", "x<y", "<", "a->b" })
        EXPECT_EQ(Tokens({ EscapeBrackets(text) }), text);
    // A real tag must survive the escaping, while the brackets next to it become text.
    EXPECT_EQ(Tokens({ EscapeBrackets(u"<i>>> a</i>") }), "<I| >> a|</I");
}

TEST(Sami, GivesEachLineItsTime)
{
    // A start that is repeated or missing becomes one more than the previous, so 1000, 1000 and
    // none give 1000, 1001 and 1002. A blank caption is dropped when the next one follows within
    // 300 ms, yet kept as an empty line when the gap is 600 ms.
    const struct {
        QString Source, Lines;
    } cases[] = {
        { "<SYNC Start=1000>a<SYNC Start=1000>b<SYNC>c", "1000 a|1001 b|1002 c" },
        { "<SYNC Start=5000>&nbsp;<SYNC Start=5300>b", "5300 b" },
        { "<SYNC Start=5000>&nbsp;<SYNC Start=5600>b", "5000 |5600 b" },
        { "<SYNC Start=5000>&nbsp;<SYNC Start=5000>b", "5000 b" },
        { "<SYNC Start=1000><P Class=KRCC>a<SYNC Start=2000><P Class=>b<SYNC Start=3000><P Class=KRCC>c",
            "1000 a|2000 b|3000 c" },
        { "lost<SYNC Start=1000ms><P Class=KRCC>  Hi<br></P>", "1000 Hi" },
        { "<SYNC Start=3000>b<SYNC Start=1000>a<SYNC Start=-500>c<SYNC Start 4000>d", "-500 c|1000 a|3000 b|4000 d" },
        { "<time begin=\"0:00:01.5\"/>a<time begin=\"1:30\"/>b<time begin=\"90\">c", "90 c|1500 a|90000 b" },
    };
    for (const auto& [source, lines] : cases)
        EXPECT_EQ(TDocument("<SAMI>" + source).Lines(), lines) << source.toStdString();

    // USF times without colons are seconds, so "5.5" is 5500 and a duration of "2" is 2000; a bare
    // "90" in the time tag above is milliseconds. A stop time is turned into a duration: 4000 -
    // 1500 = 2500.
    const TDocument usf("<USFSubtitles version=\"1.0\">\n<subtitles>\n"
                        "<subtitle start=\"00:00:01.500\" stop=\"00:00:04.000\">\n  <text>a<br/>b</text>\n</subtitle>\n"
                        "<subtitle start=\"5.5\" duration=\"2\">\n<text>c</text>\n</subtitle>\n</subtitles>");
    EXPECT_EQ(usf.Lines(), "1500 a/b|5500 c");
    EXPECT_EQ(usf.Track.Classes[0].Lines[0].Duration, 2500);
    EXPECT_EQ(usf.Track.Classes[0].Lines[1].Duration, 2000);

    // The offset moves the start only; the duration stays 2500 - 1000 = 1500.
    const TDocument later("<SAMI><SYNC Start=1000 End=2500>a", { .Offset = 60'000 });
    EXPECT_EQ(later.Lines(), "61000 a");
    EXPECT_EQ(later.Track.Classes[0].Lines[0].Duration, 1500);

    const TDocument twoLanguages("<SAMI><SYNC Start=1000><P Class=KRCC>가<SYNC Start=1000><P Class=ENCC>a");
    EXPECT_EQ(twoLanguages.Lines(0) + twoLanguages.Lines(1), "1000 가1000 a"); // a step to one shows both
}

TEST(Sami, SortsLanguagesByTheFilter)
{
    const QString text =
        "<SAMI><STYLE>\n.KRCC { Name:x }\n.JPCC { Name:y }\nP { background-color:blue; color: #FF0000; }\n</STYLE>\n"
        "<SYNC Start=1000><P Class=ENCC>a<P Class=KRCC>가\n<SYNC Start=3000><P Class=KRCC>&nbsp;<P Class=ENCC>&nbsp;\n"
        "<SYNC Start=9000><P Class=ENCC>b";
    TDocument document(text);
    // JPCC is declared in the style but has no captions, so it is not listed. ENCC is listed
    // without being declared.
    EXPECT_EQ(document.Names(), "KRCC ENCC");
    EXPECT_FALSE(TDocument("<SAMI><SYNC Start=1000><P>a").Track.NamesClasses);
    EXPECT_EQ(document.Track.CurrentClass(), 0);
    // Red is in the lowest byte, so #FF0000 is read as 255. The background color before it must
    // not be taken instead.
    EXPECT_EQ(document.Track.DefaultColor, 255u);
    EXPECT_EQ(document.Lines(0), "1000 가|3000 "); // an empty text ends its own language too
    EXPECT_EQ(document.Lines(1), "1000 a|3000 |9000 b");

    // Names in the filter match in any case, and the text is loaded again for the new order to
    // show.
    document.Track.SetClassFilter("jpcc, encc");
    ASSERT_TRUE(document.Track.LoadFromText(text, {}));
    EXPECT_EQ(document.Names(), "ENCC KRCC");
    document.Track.SetClassFilter("JPCC");
    ASSERT_TRUE(document.Track.LoadFromText(text, {}));
    EXPECT_EQ(document.Track.GetClassName(document.Track.CurrentClass()), "ENCC"); // it has more lines

    // Without Clear the loaded classes stay, so the second ENCC needs a suffix to be told apart.
    ASSERT_TRUE(document.Track.LoadFromText(
        "<SAMI><SYNC Start=1><P Class=ENCC>more", {}, { .Clear = false, .AddSuffix = true }));
    EXPECT_EQ(document.Names(), "ENCC_2 ENCC KRCC");
    EXPECT_EQ(TDocument(text, { .ClassName = "ONE" }).Names(), "ONE");
}

TEST(Sami, FilesWithoutMeasureKeepNoFilmWaiting)
{
    // QString::arg replaces both %1 with the same number, which gives every caption a class of its
    // own.
    QString classes = "<SAMI>";
    for (int i = 0; i < 5000; i++)
        classes += QString("<SYNC Start=%1><P Class=C%1>a").arg(i + 1);
    EXPECT_LE(TDocument(classes).Track.GetClassCount(), 200);
    // The overlong caption is cut short, but the one after it must still be found.
    const TDocument one("<SAMI><SYNC Start=1><P Class=KRCC>" + QString(1'000'000, 'a') + "<SYNC Start=2>b");
    EXPECT_LT(one.Lines().size(), 100'000);
    EXPECT_TRUE(one.Lines().endsWith("|2 b"));
}

TEST(Sami, GivesEachCharacterItsStyle)
{
    // Styles run parallel to Text, one for each of its seven characters. The rp parentheses are
    // left out of both, and the inner </b> closes only its own tag, so the é after it is still
    // bold.
    const TDocument document("<SAMI><SYNC Start=1>a<font color=red "
                             "face=Arial><b><b>b</b>é</b>c</font><ruby>漢<rp>(</rp><rt>한</rt></ruby>é");
    const TCaptionLine& line = document.Track.Classes[0].Lines[0];
    ASSERT_EQ(line.Text, "abéc漢한é");
    ASSERT_EQ(line.Styles.size(), 7u);
    const TCaptionFace arial(u"Arial"), other = TCaptionFace::ForOtherCharacters();
    EXPECT_EQ(line.Styles[0], TCaptionStyle());
    // The extra parentheses keep the macro from splitting its arguments at the commas inside the
    // braces.
    EXPECT_EQ(line.Styles[1], (TCaptionStyle { arial, TCaptionStyle::Bold, 0, 255 }));
    EXPECT_EQ(line.Styles[2], line.Styles[1]); // a face with a Latin name has all characters
    EXPECT_EQ(line.Styles[3], (TCaptionStyle { arial, 0, 0, 255 }));
    EXPECT_EQ(line.Styles[4], (TCaptionStyle { .Face = other, .Ruby = TCaptionStyle::RubyBase }));
    EXPECT_EQ(line.Styles[5], TCaptionStyle { .Ruby = TCaptionStyle::RubyAnnotation });
    EXPECT_EQ(line.Styles[6], TCaptionStyle { .Face = other }); // Korean faces don't show it
    EXPECT_EQ(arial.Name(), "Arial");
}

TEST(Sami, ReadsColors)
{
    for (const QString text : { "red", "#FF0000", "ff0000", "$ff0000", " Red " })
        EXPECT_EQ(ReadCaptionColor(text), 255u) << text.toStdString();
    // The web value DAA520 with its red and blue bytes swapped.
    EXPECT_EQ(ReadCaptionColor(u"goldenrod"), 0x20A5DAu);
    // Full green, not the darker 008000 that HTML gives this name.
    EXPECT_EQ(ReadCaptionColor(u"green"), 0x00FF00u);
    EXPECT_EQ(ReadCaptionColor(u"grey"), DefaultCaptionColor);
    EXPECT_EQ(ReadCaptionColor(u""), DefaultCaptionColor);
}

TEST(Sami, DrawsRunsInTheirColors)
{
    QImage picture(200, 30, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setPen(Qt::blue);
    TCaptionStyleList styles(4);
    styles[2].Color = styles[3].Color = 255;
    // Five characters with four styles are refused. The Arabic text below has four letters, so
    // there the count is not the reason.
    EXPECT_FALSE(DrawColoredRuns(painter, picture.rect(), u"MMMMM", styles));
    EXPECT_FALSE(DrawColoredRuns(painter, picture.rect(), u"اثنا", styles)); // its parts would change places
    EXPECT_TRUE(DrawColoredRuns(painter, picture.rect(), u"MMMM", styles));
    // The painter has to finish before the pixels are read.
    painter.end();

    // The starting values stand for "none found", so the checks below also fail if either color is
    // missing. Only pure blue and red count, since smoothed edges are blends with the background.
    int lastBlue = 0, firstRed = 200;
    for (int y = 0; y < picture.height(); y++) {
        for (int x = 0; x < picture.width(); x++) {
            const QColor color = picture.pixelColor(x, y);
            if (color == Qt::blue)
                lastBlue = std::max(lastBlue, x);
            if (color == Qt::red)
                firstRed = std::min(firstRed, x);
        }
    }
    EXPECT_GT(lastBlue, 0);
    EXPECT_LT(lastBlue, firstRed);
    EXPECT_LT(firstRed, 200);
}

TEST(Sami, WhatComesBeforeTheFirstNamedClassIsInThatOne)
{
    // ENCC is declared too, but the unnamed caption goes to KRCC, the first class that a caption
    // names.
    const TDocument document("<SAMI>\n<STYLE>\n.KRCC { Name: Korean; }\n.ENCC { Name: English; }\n</STYLE>\n"
                             "<SYNC Start=1000><P Class=>a\n<SYNC Start=2000><P Class=KRCC>b");
    EXPECT_EQ(document.Names(), "KRCC");
    EXPECT_EQ(document.Lines(), "1000 a|2000 b");
}
