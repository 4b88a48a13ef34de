#include "core/settings/SettingsStore.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

class Settings : public testing::Test {
protected:
    QTemporaryDir place;
    const QString fileName = place.path() + "/user/VTLCfg.ini";

    QString Written() const { return TextFromFile(ReadFile(fileName).value_or("")); }
};

} // namespace

TEST_F(Settings, AreKeptInTheDescribedForm)
{
    {
        TSettingsStore store(fileName);
        const TSettingsKey key = store.Open("\\A\\");
        key.WriteString("", "x");
        key.WriteBool("Single", true);
        key.WriteInteger("Volume", -5);
        key.WriteFloat("Rate", 1.0);
        key.WriteString("single", "later");
    }
    EXPECT_EQ(Written(), "[\\A]\r\n@=str:x\r\nSingle=str:later\r\nVolume=int:-5\r\nRate=bin:000000000000F03F\r\n\r\n");
    TSettingsStore store(fileName);
    const TSettingsKey key = store.Open("\\a");
    EXPECT_EQ(key.ReadString(""), "x");
    EXPECT_EQ(key.ReadInteger("VOLUME"), -5);
    EXPECT_EQ(key.ReadFloat("Rate"), 1.0);
    EXPECT_EQ(key.GetValueNames(), QStringList({ "Single", "Volume", "Rate" }));
    EXPECT_TRUE(key.ReadOptionBool("Missing", true));
    EXPECT_FALSE(key.ReadBool("Missing"));
}

TEST_F(Settings, WhateverAPersonTypesSurvives)
{
    const QStringList texts { "a=b", "; no comment", "[a]", "two\r\nlines [x]\n", " blanks ", "@", "100%", "a%3Db", "%",
        "str:", "esc:x", QStringLiteral("가"), "caf" + QString(QChar(0xDCE9)) + ".avi", "\t", "%40",
        QStringLiteral("a\u0085b\u2028c\vd") };
    {
        TSettingsStore store(fileName);
        for (const QString& text : texts) {
            store.Open("\\A").WriteString(text, text);
            store.Open("\\B\\" + text).WriteString("", text);
        }
        store.Open("\\C").WriteString("", "two\nlines");
    }
    TSettingsStore store(fileName, {}, [](const QString&) { ADD_FAILURE() << "is taken for damaged"; });
    EXPECT_EQ(store.Open("\\A").GetValueNames(), texts);
    EXPECT_EQ(store.Open("\\B").GetKeyNames(), texts);
    for (const QString& text : texts) {
        EXPECT_EQ(store.Open("\\A").ReadString(text), text);
        EXPECT_EQ(store.Open("\\B").Open(text).ReadString(""), text);
        EXPECT_TRUE(store.Open("\\A").DeleteValue(text));
    }
    EXPECT_EQ(store.Open("\\A").GetValueNames(), QStringList());
    EXPECT_EQ(store.Open("\\C").ReadString(""), "two\nlines");
}

TEST_F(Settings, KeysFormATree)
{
    TSettingsStore store(fileName);
    const TSettingsKey profiles = store.OpenIdentity().Open("OptionList");
    profiles.Open("Film").WriteInteger("a", 1);
    profiles.Open("Film\\Sub\\Deep").WriteBinaryData("b", QByteArray("\x00\xFF", 2));
    profiles.Open("Films").WriteInteger("c", 3);
    EXPECT_EQ(profiles.GetKeyNames(), QStringList({ "Film", "Films" }));
    EXPECT_EQ(profiles.Open("Film").GetKeyNames(), QStringList("Sub"));
    EXPECT_TRUE(profiles.Open("Film").KeyExists("Sub"));

    profiles.MoveKey("Film", "FilmNoir", true);
    EXPECT_FALSE(profiles.KeyExists("Film"));
    EXPECT_EQ(profiles.Open("FilmNoir\\Sub\\Deep").ReadBinaryData("b"), QByteArray("\x00\xFF", 2));

    profiles.Open("FilmNoir").WriteInteger("__own", 1);
    store.SelectProfile("Copy");
    CopyRegistryTree(profiles.Open("FilmNoir"), store.OpenArea());
    EXPECT_EQ(profiles.Open("Copy").GetValueNames(), QStringList("a"));
    EXPECT_EQ(profiles.Open("copy\\sub\\deep").ReadBinaryData("B").size(), 2);

    profiles.DeleteKey("FILMNOIR");
    EXPECT_EQ(profiles.GetKeyNames(), QStringList({ "Films", "Copy" }));
    store.SelectProfile("_*_");
    EXPECT_EQ(store.OpenArea().Path(), "\\Software\\Vantorel\\VTL2.0\\OptionArea");
}

TEST_F(Settings, TwoWindowsKeepEachOthersChanges)
{
    TSettingsStore(fileName).Open("\\A").WriteInteger("Volume", 1);
    TSettingsStore first(fileName), second(fileName);
    const TSettingsKey one = first.Open("\\A"), two = second.Open("\\A");
    EXPECT_EQ(one.ReadInteger("Volume"), 1);
    EXPECT_EQ(one.ReadOptionInteger("Speed", 100), 100);
    two.WriteInteger("Volume", 2);
    two.WriteInteger("Speed", 150);
    two.WriteInteger("Other", 3);
    EXPECT_TRUE(second.Flush());

    // The first window closes and stores all that it knows, which is nothing new.
    one.WriteInteger("Mute", 1);
    EXPECT_TRUE(first.Flush());
    one.WriteInteger("Volume", 1);
    one.WriteInteger("Speed", 100);
    EXPECT_TRUE(first.Flush());
    {
        TSettingsStore later(fileName);
        EXPECT_EQ(later.Open("\\A").ReadInteger("Volume"), 2);
        EXPECT_EQ(later.Open("\\A").ReadInteger("Speed"), 150);
        EXPECT_EQ(later.Open("\\A").ReadInteger("Other"), 3);
        EXPECT_EQ(later.Open("\\A").ReadInteger("Mute"), 1);
    }
    // Once it has read the news, going back to the old value is a change.
    EXPECT_EQ(one.ReadInteger("Volume"), 2);
    one.WriteInteger("Volume", 1);
    one.DeleteValue("Other");
    EXPECT_TRUE(first.Flush());
    EXPECT_EQ(TSettingsStore(fileName).Open("\\A").ReadInteger("Volume"), 1);
    EXPECT_FALSE(TSettingsStore(fileName).Open("\\A").ValueExists("Other"));
}

TEST_F(Settings, ADamagedFileIsKeptBesideAndNamedOnce)
{
    const QByteArray whole = "[\\A]\r\nVolume=int:1\r\nName=str:a b\r\n";
    for (const QByteArray& damaged :
        { whole.sliced(3), QByteArray(whole).replace("int:1", "in"), QByteArray(whole).replace("Volume", "\r\nVol\r\n"),
            QByteArray(whole).replace("a b", QByteArray("a\0b", 3)) }) {
        ASSERT_TRUE(MakeFolders(place.path() + "/user") && WriteFile(fileName, damaged));
        QStringList copies;
        for (const int speed : { 1, 2 }) {
            TSettingsStore store(fileName, {}, [&](const QString& copy) { copies += copy; });
            store.Open("\\B").WriteInteger("Speed", speed);
        }
        ASSERT_EQ(copies.size(), 1);
        EXPECT_EQ(ReadFile(copies[0]), damaged);
    }
}

TEST_F(Settings, SurviveAProgramThatIsKilled)
{
    const pid_t child = fork();
    if (child == 0) {
        TSettingsStore store(fileName);
        store.Open("\\A").WriteInteger("Volume", 7);
        std::this_thread::sleep_for(1s);
        raise(SIGKILL);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status));
    EXPECT_EQ(TSettingsStore(fileName).Open("\\A").ReadInteger("Volume"), 7);
}

TEST_F(Settings, WhatAKilledProgramLeftIsCleanedUp)
{
    ASSERT_TRUE(MakeFolders(place.path() + "/user"));
    ASSERT_TRUE(WriteFile(fileName + ".tmp-1x2y3z", "[\\A]"));
    ASSERT_TRUE(WriteFile(fileName + ".backup", ""));
    TSettingsStore(fileName).Open("\\A").WriteInteger("Volume", 7);
    EXPECT_FALSE(FileExists(fileName + ".tmp-1x2y3z"));
    EXPECT_TRUE(FileExists(fileName + ".backup"));
}

TEST_F(Settings, AFailureSaysWhyThereIsNoFolder)
{
    QString reason;
    TSettingsStore store("/sys/nobody/Settings.ini", [&](const QString& error) { reason = error; });
    store.Open("\\A").WriteInteger("a", 1);
    EXPECT_FALSE(store.Flush());
    EXPECT_TRUE(reason.startsWith("/sys/nobody/Settings.ini: ")) << qPrintable(reason);
    EXPECT_FALSE(reason.endsWith(qt_error_string(ENOENT))) << qPrintable(reason);
}

TEST_F(Settings, AFailureIsReportedOnceAndNothingIsLost)
{
    std::atomic<int> reports = 0;
    QString reason;
    ASSERT_TRUE(WriteFile(place.path() + "/user", "")); // a file where the folder should be
    TSettingsStore store(fileName, [&](const QString& error) {
        reports++;
        reason = error;
    });
    store.Open("\\A").WriteInteger("a", 1);
    EXPECT_FALSE(store.Flush());
    store.Open("\\A").WriteInteger("b", 2);
    EXPECT_FALSE(store.Flush());
    EXPECT_EQ(reports, 1);
    EXPECT_TRUE(reason.startsWith(fileName)) << qPrintable(reason);
    ASSERT_TRUE(RemoveFile(place.path() + "/user"));
    EXPECT_TRUE(store.Flush());
    EXPECT_EQ(Written(), "[\\A]\r\na=int:1\r\nb=int:2\r\n\r\n");
}

TEST_F(Settings, ManyThreadsShareOneStore)
{
    {
        TSettingsStore store(fileName);
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < 4; thread++) {
            threads.emplace_back([&store, key = store.Open("\\T").Open(QString::number(thread)), thread] {
                for (int i = 0; i < 300; i++) {
                    key.WriteInteger(QString::number(i % 50), i);
                    EXPECT_EQ(key.ReadInteger(QString::number(i % 50)), i);
                    EXPECT_TRUE(i % 100 != thread || store.Flush());
                }
            });
        }
    }
    TSettingsStore store(fileName);
    for (const char* thread : { "0", "1", "2", "3" }) {
        for (int i = 0; i < 50; i++)
            EXPECT_EQ(store.Open("\\T").Open(thread).ReadInteger(QString::number(i)), 250 + i);
    }
}

TEST_F(Settings, AFileBesideTheProgramMakesItPortable)
{
    ASSERT_TRUE(MakeFolders(place.path() + "/program"));
    const QString beside = place.path() + "/program/VTLCfg.ini", root = "[\\Software\\Vantorel\\VTL2.0";
    const struct {
        QString text;
        bool portable;
    } cases[] = {
        { "", true },
        { root + "\\OptionArea]\nConfigUseIni=int:0", false },
        { root + "\\OptionArea]\nConfigUseIni=int:1", true },
        { root + "]\nSelOptionName=str:Film\n" + root + "\\OptionArea]\nConfigUseIni=int:0", true },
        { root + "]\nSelOptionName=str:Film\n" + root + "\\OptionList\\Film]\nConfigUseIni=int:0", false },
    };
    for (const auto& each : cases) {
        SetFoldersForTests(place.path() + "/program", place.path() + "/user");
        ASSERT_TRUE(WriteFile(beside, each.text.toUtf8()));
        EXPECT_EQ(FindSettingsFile(), each.portable ? beside : fileName) << qPrintable(each.text);
    }
}
