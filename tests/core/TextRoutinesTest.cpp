/*
 * Checks the free text functions by example: reading by a format, parsing numbers, cutting tokens,
 * finding positions and making temporary files. Positions count from 1 and 0 means not found,
 * which matters to callers that mix them with Qt's own indexes.
 */
#include "core/texts/TextRoutines.h"
#include "platform/text/Files.h"

#include <gtest/gtest.h>

TEST(TextRoutines, WideScanfReadsByFormat)
{
    int hours = 0, minutes = 0;
    double seconds = 0;
    QString rest = "old";
    // Blanks before a field are skipped, and %s at the end takes the remaining words with their
    // blanks narrowed to one.
    EXPECT_EQ(WideScanf(u" 1:02:03.5   the  end", u"%d:%d:%f %s", { &hours, &minutes, &seconds, &rest }), 4);
    EXPECT_EQ(hours, 1);
    EXPECT_EQ(minutes, 2);
    EXPECT_EQ(seconds, 3.5);
    EXPECT_EQ(rest, "the end");
    // The empty %s and the ff make 2; %d then meets "x", which ends the reading and leaves minutes
    // alone.
    EXPECT_EQ(WideScanf(u"{,ff}x", u"{%s,%x}%d", { &rest, &hours, &minutes }), 2);
    EXPECT_EQ(rest, "the end"); // an empty token counts, and leaves its target
    EXPECT_EQ(hours, 255);
    // A null target skips its value, which still counts.
    EXPECT_EQ(WideScanf(u"12:34", u"%d:%d", { nullptr, &minutes }), 2);
    EXPECT_EQ(minutes, 34);
    EXPECT_EQ(WideScanf(u"ab", u"%d:%d", { &hours, &minutes }), 0);
    EXPECT_EQ(WideScanf(u"12", u"%q", { &hours }), 0);
}

TEST(TextRoutines, Numbers)
{
    EXPECT_EQ(ParseLooseFloat(u"1,234.5"), 1234.5);
    EXPECT_EQ(ParseLooseFloat(u"-0.25"), -0.25);
    // A minus between digits makes the whole number negative.
    EXPECT_EQ(ParseLooseFloat(u"1-2"), -12);
    EXPECT_EQ(ParseLooseFloat(u"1x"), std::nullopt);
    EXPECT_EQ(TextToFloatDef(u"x", 3), 3);
    // $ marks hexadecimal, and all 32 bits may be used, so the highest one becomes the sign.
    EXPECT_EQ(ParseInteger(u"$FFFFFFFF"), -1);
    EXPECT_EQ(ParseInteger(u"99999999999"), std::nullopt);
}

TEST(TextRoutines, Tokens)
{
    int index = 1;
    EXPECT_EQ(NextWideToken(u"a;b", u';', index), "a");
    // The index moves behind the separator, and after the last token to one past the end, where
    // further calls give empty tokens.
    EXPECT_EQ(index, 3);
    EXPECT_EQ(NextWideToken(u"a;b", u';', index), "b");
    EXPECT_EQ(index, 4);
    EXPECT_EQ(NextWideToken(u"a;b", u';', index), "");
    EXPECT_EQ(NormalizeSpaces(u"\t a  b\r\n"), "a b");
    EXPECT_EQ(WideLastDelimiter(u"/\\", u"a/b\\c"), 4);
    EXPECT_EQ(WidePosFrom(u"a", u"banana", 3), 4);
    EXPECT_EQ(WidePosFrom(u"x", u"banana", 1), 0);
    EXPECT_EQ(WideExtractUrlPath(u"http://h/a/b.mp3"), "http://h/a/");
}

TEST(TextRoutines, TemporaryFilesAreNewAndEmpty)
{
    const QString first = WideGetTempFileName(), second = WideGetTempFileName();
    EXPECT_NE(first, second);
    // An empty text, not a missing value, shows that the file exists.
    EXPECT_EQ(ReadFile(first), "");
    EXPECT_TRUE(RemoveFile(first) && RemoveFile(second));
}
