/*
 * Feeds short subtitle texts of many formats to the loader and to single converters, and compares
 * the outcome with what is expected. Most cases go through TDocument, which recognises the format
 * by itself and gives the lines of its first class as one string. Where the tags matter, a
 * converter is called directly and its raw output is looked at. The frame rate is a variable that
 * the tests share, so the one that changes it has to put it back.
 */
#include "tests/subtitles/Document.h"

#include "subtitles/Converters.h"

#include <algorithm>

namespace {

QStringList Convert(TSamiLines (*converter)(TTextLines, const QString&), const QString& text)
{
    std::vector<QStringView> lines;
    // The views in `lines` point into these strings, so the list has to live until the converter
    // has returned.
    const QStringList source = text.split('\n');
    std::ranges::copy(source, std::back_inserter(lines));
    return converter(lines, "KRCC");
}

} // namespace

TEST(SubtitleConverters, ReadTheirFormats)
{
    // "1000 a|2499 " is text at 1000 ms and a blank line at 2499 that ends it: where a format
    // names an end time, the blank comes 1 ms before it, here 2500. Ends counted in pictures are
    // kept as they are: at 12.5 pictures a second, {25}{50} gives 2000 and 4000.
    const struct {
        QString Source, Lines;
    } cases[] = {
        // SubRip: points for commas, coordinates, a heading, double line ends, no numbers at all
        { "1\n00:00:01.000 --> 00:00:02.500 X1:10 X2:20\na\n\n2\n00:00:09,000 --> 00:00:10,000\n{\\an8}b",
            "1000 a|2499 |9000 b|9999 " },
        { "heading\n\n\n00:00:01,000 --> 00:00:02,000\n\n1999\n\n\n\n\n2\n\n00:00:03,000 --> 00:00:04,000\n\nb\n",
            "1000 1999|1999 |3000 b|3999 " },
        { "1\n00:01,000 --> 01:02,000\na", "1000 a|61999 " },
        // WebVTT: notes, names, voices, parts that appear later, the text's end at a blank line
        { "WEBVTT - x\n\nSTYLE\n::cue { color: red }\n\nname\n00:01.000 --> 00:02.000 align:start\n<v Ann>a</v> "
          "<00:01.500><c>b</c>\n1999\n\nNOTE x\ny\n\n01:00:01.000 --> 01:00:02.000\n&lt;c&gt;",
            "1000 a b/1999|1999 |3601000 <c>|3601999 " },
        { "WEBVTT\n\n00:01.000 --> 00:02.000\n \na\n\n00:03.000 --> 00:04.000\n \n\n00:05.000 --> 00:06.000\nb\n \n",
            "1000 a|1999 |5000 b|5999 " },
        // SubViewer: hundredths, tenths and thousandths
        { "0:00:01.5,0:00:03.00\na\n\n0:00:04.250 , 0:00:05.123\nb", "1500 a|2999 |4250 b|5122 " },
        { "{0:00:01}{0:00:03}a|b", "1000 a/b|2999 " },
        { ";Set.Time.Start=1000\na\n;Set.Time.Start=2000\nb", "1000 a|2000 b" },
        // MicroDVD: its own rate, an open end, tenths of a second
        { "{1}{1}10\n{10}{20}a\n{40}{}b", "1000 a|2000 |4000 b|10000 " },
        { "{1}{1}12,5\n{25}{50}a", "2000 a|4000 " },
        { "[10][20]/a|b", "1000 a/b|2000 " },
        { "00:00:01:a|b\n00:00:03:\n00:00:05:c", "1000 a/b|3000 |5000 c" },
        { "[ar:a]\n[00:12.50][01:10.00]text\n[00:20.00][00:30.00]", "12500 text|20000 |30000 |70000 text" },
        // Times before the film's start
        { "1\n-00:00:01,500 --> 00:00:02,000\na\n\n2\n00:00:-3,-500 --> -00:00:02,000\nb",
            "-3500 b|-2001 |-1500 a|1999 " },
        { "-0:00:01.5,0:00:03.00\na", "-1500 a|2999 " },
        { "{-0:00:01}{0:00:03}a-b", "-1000 a-b|2999 " },
        { "{-25}{50}a", "-1000 a|2000 " },
        { "[-00:01.50]a", "-1500 a" },
        { "Dialogue: 0,-0:00:01.50,0:00:03.00,D,,0,0,0,,a", "-1500 a|2999 " },
        { "<SAMI><SYNC Start=-0:00:01.5 End=2000>a", "-1500 a" },
        // A blank that doesn't break, and shapes
        { "Dialogue: 0,0:00:01.00,0:00:03.00,D,,0,0,0,,a\\hb{\\pos(1,1)\\p1}m 0 0 l 9 9{\\p0}c\n"
          "Dialogue: 0,0:00:04.00,0:00:05.00,D,,0,0,0,,{\\p2}m 0 0",
            "1000 a\u00A0bc|2999 " },
        { "[00:01.00]<00:01.00>one <00:02.00>two", "1000 one two|2000 one two" },
        // SSA and ASS: several layers, an odd style line, a comma in the text
        { "Style: odd, 1.5\nDialogue: Marked=0,0:00:01.50,0:00:03.00,Default,NTP,0000,0000,0000,!Effect,Hi\\Nyou, all",
            "1500 Hi/you, all|2999 " },
        { "Dialogue: 0,0:00:01.50,0:00:03.00,D,,0,0,0,,{\\b1}a\nDialogue: 1,0:00:01.50,0:00:03.00,D,,0,0,0,,a",
            "1500 a|2999 " },
        { "#early {\n time { start: 0:00:05.250; stop: +2s; }; }\nsubtitle : early { @ { one [style] two{\\n}three }; "
          "}\n"
          "later { time { start: 1:30; stop: 2m; }; @ { \"x;y\" }; } /* { */",
            "5250 one  two/three|90000 x;y" },
        { "[00:01.00]a\n[00:02.00]\n[00:02.00]c\n[00:01.00]b\n[00:02.00]\n[00:03.00]d\n[00:03.00]d\n",
            "1000 a/b|2000 c|3000 d" },
    };
    for (const auto& [source, lines] : cases)
        EXPECT_EQ(TDocument(source).Lines(), lines) << source.toStdString();
}

TEST(SubtitleConverters, KeepStylesAsTags)
{
    // The tags of the caption are in entry 1 of the output; the sung line further down has its
    // second step in entry 3.
    const auto microDvd = [](const QString& text) { return Convert(ConvertMicroDvdToSami, "{1}{2}" + text).value(1); };
    // A small y holds for one line and is closed at the "|", while the capital Y in the next case
    // goes on over the break and stays open.
    EXPECT_EQ(microDvd("{y:i}a|b"), "<I>a</I><BR>b");
    EXPECT_EQ(microDvd("{Y:ib}a|b"), "<I><B>a<BR>b");
    // The format writes blue, green, red, so $0000FF comes out as #FF0000. The slash in "1/2" is
    // text, unlike one at the start of a line, which means italics or is dropped.
    EXPECT_EQ(microDvd("{c:$0000FF}red|{x:1}1/2"), "<Font Color=#FF0000>red</Font><BR>1/2");

    EXPECT_EQ(ConvertSsaOverrides(u"{\\i1}a{\\i0}\\Nb"), "<i>a</i><br>b");
    EXPECT_EQ(ConvertSsaOverrides(u"{\\c&H0000FF&}x"), "<font color=#FF0000>x");
    EXPECT_EQ(ConvertSsaOverrides(u"{\\pos(10,10)\\b1}x{y"), "x{y");
    EXPECT_EQ(ConvertSsaOverrides(u"{\\b1}a\\nb", TOverrides::Strip), "a<br>b");
    // \an8 and the older \a6 both name the top centre, hence the same tag twice.
    EXPECT_EQ(ConvertSsaOverrides(u"{\\an8\\i1}a{\\a6}"), "<an 8><i>a<an 8>");

    EXPECT_EQ(
        Convert(ConvertWebVttToSami, "WEBVTT\n\n00:01.000 --> 00:02.000 line:10%\n<c.bg_red.yellow>a</c>").value(1),
        "<an 8><font color=yellow>a</font>");

    // The part being sung is coloured: at 2 s that is "b ", with "a " before and "c" behind it
    // left plain.
    EXPECT_EQ(
        Convert(ConvertLrcToSami, "[00:01.00]a <00:02.00>b <00:03.00>c").value(3), "a <font color=Yellow>b </Font>c");
}

TEST(SubtitleConverters, CountPicturesByTheFilmsRate)
{
    SubtitleFrameRate = 24000 / 1001.0;
    // 24 pictures at 24000 / 1001 a second last 1.001 s, so 24 and 48 become 1001 and 2002.
    EXPECT_EQ(TDocument("{24}{48}Hi").Lines(), "1001 Hi|2002 ");
    // Other tests count pictures at 25 a second: {-25}{50} has to give -1000 and 2000.
    SubtitleFrameRate = 25;
}

// Times fit a film of another speed once they are stretched; pictures were counted at the rate that one names.
TEST(SubtitleConverters, GiveTimesOfAnotherFrameRate)
{
    // The first text names no rate, so its pictures are counted anew at 20: 250 / 20 = 12.5 s. The
    // other two begin at 10 s, by their own rate of 25 or in tenths of a second, and are stretched
    // by 20 / 25 to 8 s.
    const struct {
        QString Source, Lines;
    } cases[] = {
        { "{250}{500}a", "12500 a|25000 " },
        { "{1}{1}25\n{250}{500}a", "8000 a|16000 " },
        { "[100][200]a", "8000 a|16000 " },
    };
    for (const auto& [source, lines] : cases) {
        TDocument document(source);
        document.Track.ConvertFrameRate(20, 25);
        EXPECT_EQ(document.Lines(), lines) << source.toStdString();
    }
}

TEST(SubtitleConverters, ReadEventsOfStreams)
{
    const QString text = "Embded:1000,2000,0,0,Default,,0,0,0,,Hello, you";
    const std::vector<QStringView> lines { text };
    // The last argument decides behind which comma the words begin. With 2 it is one comma later
    // than with 1, so the same event loses "Hello,".
    EXPECT_EQ(ConvertSsaToSami(lines, "KRCC", 1).value(1), "Hello, you");
    EXPECT_EQ(ConvertSsaToSami(lines, "KRCC", 2).value(1), "you");
}
