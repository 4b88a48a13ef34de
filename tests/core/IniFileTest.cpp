#include "core/settings/IniFile.h"
#include "platform/text/CodePage.h"
#include "platform/text/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

TIniFile FromLines(const QStringList& lines, bool trimValues = false)
{
    TIniFile file({}, trimValues);
    file.SetStrings(lines);
    return file;
}

} // namespace

TEST(IniFile, ReadsWhatPeopleWrite)
{
    const auto file = FromLines({ "lost=1", "; comment", "", "  [ Info ] ", " Name = two=2 ", "no equals sign",
        "name=3", "Hex=0x1F", "Color=$FF0000", "Bad=12abc", "Half=0,5" });
    EXPECT_EQ(file.ReadSections(), QStringList("Info"));
    EXPECT_EQ(file.ReadString(u"INFO", u"NAME"), "3"); // of two the later one
    EXPECT_EQ(file.ReadSection(u"info"), QStringList({ "Name", "", "name", "Hex", "Color", "Bad", "Half" }));
    EXPECT_EQ(file.ReadSectionValues(u"info")[0], " two=2 ");
    EXPECT_EQ(file.ReadInteger(u"info", u"hex", 0), 31);
    EXPECT_EQ(file.ReadInteger(u"info", u"color", 0), 0xFF0000);
    EXPECT_EQ(file.ReadInteger(u"info", u"bad", 7), 7);
    EXPECT_EQ(file.ReadFloat(u"info", u"half", 0), 0.5);
    EXPECT_TRUE(file.ReadBool(u"info", u"missing", true));
    EXPECT_EQ(FromLines({ "[a]", " b = c " }, true).ReadString(u"a", u"b"), "c");
}

TEST(IniFile, ChangesLeaveTheRestInItsOrder)
{
    auto file = FromLines({ "[A]", "x=1", "a plain line", "X=2", "y=3", "[B]", "z=4" });
    file.WriteString(u"a", u"x", "5");
    file.WriteString(u"a", u"new", "two\r\nlines");
    file.WriteBinary(u"C", u"b", QByteArray("\x00\xAB", 2));
    EXPECT_EQ(file.GetStrings(),
        QStringList({ "[A]", "x=1", "a plain line", "X=5", "y=3", "new=two lines", "", "[B]", "z=4", "", "[C]",
            "b=00AB", "" }));
    EXPECT_EQ(file.ReadBinary(u"c", u"b"), QByteArray("\x00\xAB", 2));
    file.DeleteKey(u"A", u"X");
    EXPECT_FALSE(file.ValueExists(u"a", u"x"));
    EXPECT_EQ(file.ReadString(u"a", u"y"), "3");
    file.EraseSection(u"a");
    EXPECT_EQ(file.ReadSections(), QStringList({ "B", "C" }));
    EXPECT_EQ(file.ReadInteger(u"b", u"z", 0), 4);
}

TEST(IniFile, ReadsEveryEncodingAndWritesUtf16)
{
    QTemporaryDir place;
    const QString name = place.filePath("a.ini"), text = QStringLiteral("[영화]\r\n이름=값 1\r\n\r\n");
    const auto written = [&] {
        TIniFile file(name);
        EXPECT_EQ(file.ReadString(u"영화", u"이름"), QStringLiteral("값 1"));
        EXPECT_TRUE(file.UpdateFile());
        return ReadFile(name).value_or("");
    };
    ASSERT_TRUE(WriteFile(name, BytesInCodePage(text, "CP949")));
    const QByteArray bytes = written();
    EXPECT_TRUE(bytes.startsWith("\xFF\xFE[")) << bytes.toHex().constData();
    EXPECT_EQ(TextFromFile(bytes), text);
    EXPECT_EQ(written(), bytes);
    ASSERT_TRUE(WriteFile(name, text.toUtf8()));
    EXPECT_EQ(written(), bytes);

    EXPECT_TRUE(TIniFile(place.filePath("missing")).LoadValues());
    EXPECT_FALSE(TIniFile(place.path()).LoadValues()); // a folder: there, but unreadable
}
