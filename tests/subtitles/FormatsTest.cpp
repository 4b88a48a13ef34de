/*
 * Checks that subtitles are loaded with the right words, times and encoding. One small dialogue,
 * written in several formats, is read by ffmpeg and by TSubtitleTrack, and both results are
 * brought into TTimedText to be compared; the same table then serves the tests of caption numbers
 * and of damaged bytes. Other tests encode known texts and expect them, or their code page, back
 * from the bytes, or offer input that must be refused. ffmpeg must be installed where QProcess
 * finds it, and one test needs a process whose code page is CP949.
 */
#include "tests/subtitles/Document.h"

#include "platform/text/CodePage.h"
#include "platform/text/Files.h"
#include "subtitles/CaptionOptions.h"

#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <random>

namespace {

struct TTimedText {
    QString Text;
    int64_t Start = 0; // ms
    int64_t End = 0;   // 0: the format has none

    // GoogleTest finds this by the type of its argument and uses it in failure messages; otherwise
    // it would print the raw bytes of the struct.
    friend void PrintTo(const TTimedText& text, std::ostream* out)
    {
        *out << text.Start << "-" << text.End << " \"" << text.Text.toStdString() << "\"";
    }
};

// What ffmpeg reads from a file, without blank texts. It writes SubRip, which is easily taken apart.
std::vector<TTimedText> ReadByFfmpeg(const QString& file)
{
    QProcess ffmpeg;
    ffmpeg.start("ffmpeg", { "-v", "error", "-i", file, "-c:s", "srt", "-f", "srt", "-" });
    ffmpeg.waitForFinished();
    EXPECT_EQ(ffmpeg.exitCode(), 0) << ffmpeg.readAllStandardError().toStdString();

    // Groups 1 to 4 are the start, 5 to 8 the end and 9 the text. The text is matched lazily up to
    // the first blank line, and the dot must match line breaks too, or texts of two lines would be
    // lost.
    static const QRegularExpression entry(R"(\d+\n(\d+):(\d+):(\d+),(\d+) --> (\d+):(\d+):(\d+),(\d+)\n(.*?)\n\n)",
        QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression tag("<[^>]*>");
    std::vector<TTimedText> texts;
    // The patterns know only \n, so entries with \r\n would not match if \r stayed.
    const QString output = QString::fromUtf8(ffmpeg.readAllStandardOutput()).remove('\r');
    for (const auto& match : entry.globalMatch(output)) {
        // Takes the number of the first of four groups: 01:00:00,040 gives ((1 * 60 + 0) * 60 + 0)
        // * 1000 + 40 = 3600040 ms.
        const auto time = [&](int first) {
            return ((match.captured(first).toLongLong() * 60 + match.captured(first + 1).toInt()) * 60
                       + match.captured(first + 2).toInt())
                * 1000
                + match.captured(first + 3).toInt();
        };
        // A tag needs its closing bracket, so <i> goes but the "<3" in "I <3 24/7 & more" stays.
        const QString text = match.captured(9).remove(tag).trimmed();
        if (!text.isEmpty())
            texts.push_back({ text, time(1), time(5) });
    }
    return texts;
}

// Gives the lines of the current class in the shape that ReadByFfmpeg returns: no empty texts, \n
// between the rows of a text, and an end instead of a duration. Start 1000 with duration 1500 ends
// at 2500; a duration of 0 or less gives the end 0.
std::vector<TTimedText> LinesOf(const TSubtitleTrack& document)
{
    std::vector<TTimedText> texts;
    for (const TCaptionLine& line : document.Classes.at(size_t(document.CurrentClass())).Lines) {
        if (!line.Text.isEmpty())
            texts.push_back({ QString(line.Text).replace('\r', '\n'), line.Start,
                line.Duration > 0 ? line.Start + line.Duration : 0 });
    }
    return texts;
}

// Name is the file name under which Text is saved or loaded. Where HasEnds is false, ffmpeg's ends
// are not compared, and the loaded lines must have none. In a.sub the times are frames, and its
// first line sets 25 of them to the second, so {25}{50} is 1000 to 2000 ms.
struct TFormat {
    const char* Name;
    const char* Text;
    bool HasEnds;
};

// One dialogue. It has overlapping and adjoining lines, a number, brackets, a slash, and tags.
const TFormat formats[] = {
    { "a.srt",
        "1\n00:00:01,000 --> 00:00:02,500\n안녕하세요,\n<i>세상</i>!\n\n2\n00:00:02,500 --> 00:00:04,000\n42\n\n"
        "3\n00:00:03,000 --> 00:00:05,000\nI <3 24/7 & more\n\n4\n01:00:00,040 --> 01:00:01,000\n>> 끝\n",
        true },
    { "a.vtt",
        "WEBVTT\n\n00:01.000 --> 00:02.500\n안녕하세요,\n<i>세상</i>!\n\nNOTE no text\n\n2\n00:02.500 --> "
        "00:04.000\n42\n\n"
        "00:03.000 --> 00:05.000 line:0\n<c.red>24/7</c> &amp; more\n\n01:00:00.040 --> 01:00:01.000\n끝\n",
        true },
    { "a.smi",
        "<SAMI>\n<HEAD>\n<STYLE TYPE=\"text/css\">\n<!--\nP { color: white; }\n.KRCC { Name:Korean; lang:ko-KR; "
        "}\n-->\n"
        "</STYLE>\n</HEAD>\n<BODY>\n<SYNC Start=1000><P Class=KRCC>\n안녕하세요,<br><i>세상</i>!\n"
        "<SYNC Start=2500><P Class=KRCC>42\n<SYNC Start=4000><P Class=KRCC>&nbsp;\n"
        "<SYNC Start=5000><P Class=KRCC>24/7 more\n<SYNC Start=3600040><P Class=KRCC>끝\n</BODY>\n</SAMI>\n",
        false },
    { "a.sub", "{1}{1}25\n{25}{50}안녕하세요,|{y:i}세상!\n{50}{75}42\n{75}{100}24/7 more\n{90001}{90025}끝\n", true },
    { "subviewer.sub",
        "[INFORMATION]\n[TITLE]dialogue\n[END "
        "INFORMATION]\n[SUBTITLE]\n00:00:01.00,00:00:02.50\n안녕하세요,[br]세상!\n\n"
        "00:00:02.50,00:00:04.00\n42\n\n01:00:00.04,01:00:01.00\n끝\n",
        true },
    { "tmplayer.txt", "00:00:01:안녕하세요,|세상!\n00:00:03:42\n00:00:06:24/7 more\n01:00:00:끝\n", false },
    { "a.lrc", "[ar:nobody]\n[00:01.00]안녕하세요, 세상!\n[00:03.07]42\n[00:08.29][00:20.58]24/7 more\n[59:00.04]끝\n",
        false },
    { "a.ass",
        "[Script Info]\nScriptType: v4.00+\n\n[V4+ Styles]\nFormat: Name, Fontname, Fontsize, PrimaryColour, "
        "SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, "
        "Angle, "
        "BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding\nStyle: "
        "Default,Arial,16,&Hffffff,&Hffffff,&H0,&H0,0,0,0,0,100,100,0,0,1,1.5,0.5,2,10,10,10,0\n\n[Events]\nFormat: "
        "Layer, "
        "Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\nDialogue: "
        "0,0:00:01.00,0:00:02.50,Default,,0,0,0,,안녕하세요,\\N{\\i1}세상{\\i0}!\nDialogue: "
        "0,0:00:02.50,0:00:04.00,Default,,0,0,0,,42\nDialogue: 0,0:00:03.00,0:00:05.00,Default,,0,0,0,,24/7, "
        "more\nDialogue: "
        "0,1:00:00.04,1:00:01.00,Default,,0,0,0,,끝\n",
        true },
};

} // namespace

TEST(SubtitleFormats, ReadsWhatFfmpegReads)
{
    QTemporaryDir folder;
    for (const auto& [name, text, hasEnds] : formats) {
        SCOPED_TRACE(name);
        const QString file = folder.filePath(name);
        ASSERT_TRUE(WriteFile(file, text));
        const auto expected = ReadByFfmpeg(file);
        // Each sample holds at least three texts. Without this, two empty results would count as
        // equal.
        ASSERT_GE(expected.size(), 3u);

        std::recursive_mutex lock;
        TSubtitleTrack document(lock);
        ASSERT_TRUE(document.LoadSubtitle(file));
        const auto lines = LinesOf(document);
        // This must stop the test, since the loop uses the index of one list in the other.
        ASSERT_EQ(lines.size(), expected.size()) << testing::PrintToString(lines);
        for (size_t i = 0; i < lines.size(); i++) {
            SCOPED_TRACE(testing::PrintToString(lines[i]) + " and " + testing::PrintToString(expected[i]));
            EXPECT_EQ(lines[i].Text, expected[i].Text);
            EXPECT_EQ(lines[i].Start, expected[i].Start);
            // With this and the next line an end may be 1 ms before ffmpeg's but not after it: for
            // 2500 both 2499 and 2500 pass. For a format without ends both bounds are 0.
            EXPECT_LE(lines[i].End, hasEnds ? expected[i].End : 0);
            EXPECT_GE(lines[i].End, hasEnds ? expected[i].End - 1 : 0);
        }
    }
}

TEST(SubtitleFormats, EachLineHasACaptionOfItsOwn)
{
    // Joins the samples with a harder SAMI text: two classes under one time, a paragraph without a
    // class, a line break inside a tag, and a SYNC with no paragraph.
    QStringList texts { "<SAMI>\n<SYNC Start=1000><P Class=KRCC>a<P Class=ENCC>b\n<SYNC Start=3000><P>c\n"
                        "<SYNC\nStart=5000><P Class=KRCC>d<SYNC Start=9000>e" };
    for (const auto& [name, text, hasEnds] : formats)
        texts << text;
    for (const QString& text : std::as_const(texts)) {
        const TDocument document(text);
        // The 0 is there from the start, so a line with text whose caption is 0 fails just like
        // one that repeats a number. The set is shared by all classes of a document, so numbers
        // must differ between them too. Empty lines are let through before anything is inserted.
        std::set<int> captions { 0 };
        for (const TCaptionClassList& list : document.Track.Classes) {
            for (const TCaptionLine& line : list.Lines)
                EXPECT_TRUE(line.Text.isEmpty() || captions.insert(line.Caption).second) << text.toStdString();
        }
    }
}

TEST(SubtitleFormats, ReadsKoreanInEveryEncoding)
{
    const QString text = "1\r\n00:00:01,000 --> 00:00:02,000\r\n안녕하세요\r\n";
    // Writes each UTF-16 unit as two bytes after the mark, low byte first unless swapped. 안 is
    // U+C548, so it becomes 48 C5, or C5 48 when swapped; the mark must agree with that order.
    const auto utf16 = [&](const QByteArray& mark, bool swapped) {
        QByteArray bytes = mark;
        for (const QChar c : text) {
            bytes += char(swapped ? c.row() : c.cell());
            bytes += char(swapped ? c.cell() : c.row());
        }
        return bytes;
    };
    QTemporaryDir folder;
    const QString file = folder.filePath("a.srt");
    // The same text in CP949, in UTF-8 without and with a mark, and in UTF-16 in both byte orders.
    // No code page is set here, so the loader has to find out by itself.
    for (const QByteArray& bytes : { BytesInCodePage(text, "CP949"), text.toUtf8(), "\xEF\xBB\xBF" + text.toUtf8(),
             utf16("\xFF\xFE", false), utf16("\xFE\xFF", true) }) {
        ASSERT_TRUE(WriteFile(file, bytes));
        std::recursive_mutex lock;
        TSubtitleTrack document(lock);
        ASSERT_TRUE(document.LoadSubtitle(file));
        SCOPED_TRACE(bytes.first(4).toHex().data());
        ASSERT_EQ(document.GetClassCount(), 1);
        const auto lines = LinesOf(document);
        ASSERT_EQ(lines.size(), 1u);
        EXPECT_EQ(lines[0].Text, "안녕하세요");
    }

    // The player may say which code page a person's subtitles are in.
    ASSERT_TRUE(WriteFile(file, BytesInCodePage(QString(text).replace("안녕하세요", "Привет"), "CP1251")));
    std::recursive_mutex lock;
    TSubtitleTrack document(lock);
    // Set before loading, because loading is what turns the bytes into text.
    document.CodePage = "CP1251";
    ASSERT_TRUE(document.LoadSubtitle(file));
    EXPECT_EQ(LinesOf(document).at(0).Text, "Привет");
}

TEST(SubtitleFormats, OldFilesAreReadByTheirLettersOnEveryDesktop)
{
    const std::pair<QString, QByteArray> cases[] = {
        { "안녕하세요 Hello", "CP949" },
        { "♪ 똠방각하가 오늘 저녁에 돌아온다고 합니다… 韓國에서 말이죠 ♪",
            "CP949" }, // some are outside of the common rows
        { "Où est-elle ? Je l'ai vue hier, à côté de la gare. Ça m'étonne.", "CP1252" },
        { "ATENÇÃO", "CP1252" }, // its two bytes are a syllable
        { "«¿Él?» ¡Ánimo! »Ärger«", "CP1252" },
        { "Não, são só ilusões… três opções.", "CP1252" },
        { "Perché è così? La città è già là, però più in giù.", "CP1252" },
        { "“Don’t look back – it’s too late…”", "CP1252" },
        { "Gdzie jesteś? Nie widzę cię. Musimy już iść, bo zaraz będzie za późno.", "CP1250" },
        { "Gdzie jesteś? Nie widzę cię. Musimy już iść, bo zaraz będzie za późno.", "ISO-8859-2" },
        { "Příliš žluťoučký kůň úpěl ďábelské ódy.", "CP1250" },
        { "Şimdi gitmemiz gerekiyor. Seni hiç göremiyorum, neredesin? Ağabeyim dışarıda.", "CP1254" },
        { "คุณอยู่ที่ไหน ฉันมองไม่เห็นคุณ เราต้องไปแล้ว", "CP874" },
        { "你在哪里？我找不到你。\n我们得走了，他们来了。", "CP936" },
        { "別擔心，一切都會好的。\n你說什麼？這是我的車。", "CP950" },
        { "どこにいるの？見えないよ。\nもう行かなきゃ。彼らが来る。", "CP932" },
        { "どこにいるの？見えないよ。\nもう行かなきゃ。彼らが来る。", "EUC-JP" },
        { "- Ты где был вчера вечером?\r\n- Я остался дома, на улице шёл дождь.", "KOI8-R" },
        { "- Ты где был вчера вечером?\r\n- Hello! Я остался дома, на улице шёл дождь.", "CP1251" },
        { "МОСКВА, 1943 ГОД\r\nОТКРОЙТЕ ДВЕРЬ!", "CP1251" }, // small letters in KOI8-R
        { "Це не моя справа. Ходімо звідси, поки нас ніхто не побачив.", "CP1251" },
        { "Πού είσαι; Δεν σε βλέπω πουθενά. Πρέπει να φύγουμε τώρα.", "CP1253" },
        { "איפה אתה? אני לא רואה אותך. אנחנו צריכים ללכת עכשיו.", "CP1255" },
        { "أين أنت؟ لا أستطيع أن أراك. يجب أن نذهب الآن.", "CP1256" },
    };
    // Every text is tried under each desktop, since the desktop's code page may not outweigh what
    // the letters say. The decoded text is compared and not the name of the code page, because
    // several pages can read the same bytes alike.
    for (const auto& [text, codePage] : cases) {
        const QByteArray bytes = BytesInCodePage(text, codePage);
        for (const char* desktop : { "CP1252", "CP949", "CP1250", "CP932", "CP936", "CP950", "CP1251" })
            EXPECT_EQ(TextInEncoding(bytes, CodePageByLetters(bytes, desktop)), text) << desktop;
    }
}

TEST(SubtitleFormats, ShortTextIsInTheDesktopsLanguageIfThatFits)
{
    const std::pair<QString, QByteArray> cases[] = { { "ㅋㅋㅋ 웃기다\n진짜 웃겨 ㅋㅋㅋㅋ\n아 배 아파 ㅠㅠ", "CP949" },
        { "ㅠㅠ", "CP949" }, { "ㅎㅎㅎ\n대박", "CP949" }, { "你好", "CP936" }, { "はい", "CP932" } };
    // Here the desktop's page is the right one and its name must come back. There is little to
    // judge by: ㅠㅠ is just four bytes in CP949.
    for (const auto& [text, codePage] : cases)
        EXPECT_EQ(CodePageByLetters(BytesInCodePage(text, codePage), codePage), codePage) << text.toStdString();
}

TEST(SubtitleFormats, AChosenCodePageHoldsOnItsOwnDesktopToo)
{
    // The choice below has to be the same page as the process's own, or the test would not show
    // that such a choice is still reported by name.
    ASSERT_EQ(ProcessCodePage(), "CP949");
    TCaptionSlotOptions options;
    EXPECT_EQ(options.CodePage(), "");
    options.Charset.Use(0); // Korean
    EXPECT_EQ(options.CodePage(), "CP949");
}

TEST(SubtitleFormats, RefusesWhatIsNoText)
{
    QTemporaryDir folder;
    std::recursive_mutex lock;
    TSubtitleTrack document(lock);
    EXPECT_FALSE(document.LoadSubtitle(folder.filePath("missing.srt")));
    // Zeros under a name that could belong to a text format, so the content has to decide.
    ASSERT_TRUE(WriteFile(folder.filePath("a.sub"), QByteArray(5000, '\0')));
    EXPECT_FALSE(document.LoadSubtitle(folder.filePath("a.sub")));
    EXPECT_FALSE(document.LoadFromText("Read me first.\nThis film has no subtitles.", "a.txt"));
    // One track went through all three attempts, and none may leave it marked as loaded.
    EXPECT_FALSE(document.Loaded);
}

// Bits flipped as the disk or a bad download flips them: whatever can be read is read, and nothing else happens.
TEST(SubtitleFormats, SurvivesDamage)
{
    // The fixed seed gives the same damage on every run. Numbers are taken with % because the
    // results of the standard distributions may differ between libraries, while those of mt19937
    // do not. Another draw, or a change to the table, shifts all damage after it.
    std::mt19937 random(7);
    for (const auto& [name, text, hasEnds] : formats) {
        for (int round = 0; round < 200; round++) {
            QByteArray damaged(text);
            // Flips 1 to 20 single bits at random places; a bit that is hit twice is whole again.
            for (int flips = 1 + int(random() % 20); flips > 0; flips--)
                damaged[qsizetype(random() % size_t(damaged.size()))] ^= char(1 << random() % 8);
            TDocument document;
            // The result is ignored, since damaged text may rightly be refused. What follows must
            // hold either way.
            document.Track.LoadFromText(TextFromBytes(damaged), name);
            // Asks for the captions at seconds 0 to 7, with ten million units to the second,
            // unlike the milliseconds of a line's Start.
            for (int second = 0; second < 8; second++)
                document.Track.GetCaptionsAt(second * int64_t(10'000'000), true);
            for (const TCaptionClassList& list : document.Track.Classes) {
                // Text and Styles run side by side, one style for each UTF-16 unit, so a differing
                // length would put styles on the wrong letters or past the end.
                for (const TCaptionLine& line : list.Lines)
                    ASSERT_EQ(size_t(line.Text.size()), line.Styles.size());
            }
        }
    }
}
