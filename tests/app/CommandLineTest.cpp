#include "app/start/CommandLine.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/FindNames.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

TCommandLine Parsed(const QList<QByteArray>& arguments, const QString& folder = "/films")
{
    return TCommandLine::Parse(arguments, folder);
}

} // namespace

TEST(CommandLine, OnlyTheListedWordsAreSwitches)
{
    const TCommandLine line = Parsed(
        { "/home/me/film.mkv", "/sub", "Film.Smi", " /Start ", "90000", "/ADD", "/ch:left", "/Skin/x", "b.mp3" });
    EXPECT_EQ(line.Names, QStringList({ "/home/me/film.mkv", "/Skin/x", "/films/b.mp3" }));
    EXPECT_EQ(line.SubtitleFile, "/films/Film.Smi");
    EXPECT_EQ(line.Start, 90 * second);
    EXPECT_TRUE(line.OnlyAdds);
    EXPECT_EQ(line.Channels, TCommandLine::Left);
}

TEST(CommandLine, AFilmMayBringItsSubtitles)
{
    const TCommandLine line = Parsed({ "b.mkv\x03subs/b.srt", "a.mkv" });
    EXPECT_EQ(line.Names, QStringList({ "/films/b.mkv", "/films/a.mkv" }));
    EXPECT_EQ(line.SubtitleFile, "/films/subs/b.srt");
}

TEST(CommandLine, AFileIsNoSwitch)
{
    // Every system has this folder.
    EXPECT_EQ(Parsed({ "/usr" }).Names, QStringList("/usr"));
    // A value is missing: the switch means nothing.
    EXPECT_EQ(Parsed({ "/SUB" }), TCommandLine());
    EXPECT_EQ(Parsed({ "/START", "soon" }).Start, 0);
}

TEST(CommandLine, APipeIsReadByTheStartThatHasIt)
{
    EXPECT_EQ(Parsed({ "-" }).Names, QStringList("/dev/stdin"));
    for (const char* pipe : { "-", "/dev/stdin", "/dev/fd/63", "/proc/self/fd/0" })
        EXPECT_TRUE(Parsed({ "a.mkv", pipe }).ReadsPipe()) << pipe;
    EXPECT_FALSE(Parsed({ "a.mkv", "-a.mkv", "/dev/video0" }).ReadsPipe());
}

TEST(CommandLine, ATerminalIsAnswered)
{
    EXPECT_EQ(Parsed({ "--help" }).Asks, TCommandLine::Usage);
    EXPECT_EQ(Parsed({ "--version" }).Asks, TCommandLine::Version);
    const QString text = TCommandLine::UsageText();
    EXPECT_TRUE(text.startsWith("vantorel [") && text.contains("\n  /SUB ") && text.contains("\n  /SKININI "))
        << text.toStdString();
    EXPECT_FALSE(text.contains('|') || text.contains('#')) << text.toStdString();
}

TEST(CommandLine, ATerminalHearsWhatMeansNothing)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(WriteFile(folder.filePath("a.mkv"), "x"));
    testing::internal::CaptureStderr();
    TellIgnoredWords({ "--fullscreen", "/START", "0:10", "/start", "10", "/SUB", "gone.srt", "*.mkv", "a.mkv",
                         "http://host/a", "/FULSCREEN", "/SUB" },
        folder.path());
    const QString told = QString::fromStdString(testing::internal::GetCapturedStderr());
    QStringList words;
    for (const QString& line : told.trimmed().split('\n'))
        words += line.section(": ", 1);
    EXPECT_EQ(words, QStringList({ "--fullscreen", "/START 0:10", "/SUB gone.srt", "/FULSCREEN", "/SUB" }));
}

// A session that is restored brings the first.
TEST(CommandLine, WordsOfTheToolkitAreNoFiles)
{
    EXPECT_EQ(Parsed({ "-session", "10ab_17_0" }), TCommandLine());
    const TCommandLine line = Parsed({ "-style=Fusion", "--geometry", "300x200", "-name=a.mkv", "-reverse", "b.mkv" });
    EXPECT_EQ(line.Names, QStringList({ "/films/-name=a.mkv", "/films/b.mkv" }));
}

// "vantorel *" in a folder of somebody else's.
TEST(CommandLine, TheToolkitLoadsNothingThatALineNames)
{
    const QTemporaryDir folder;
    const auto goBack = qScopeGuard([before = QDir::currentPath()] { QDir::setCurrent(before); });
    ASSERT_TRUE(QDir::setCurrent(folder.path()));
    for (const char* file : { "-platformpluginpath", "-name" })
        ASSERT_TRUE(WriteFile(file, "x"));
    const QList<QByteArray> line { "-platformpluginpath", "-name", "evil", "-plugin", "evil", "-style=evil",
        "-stylesheet", "evil", "--session", "10ab", "-reverse", "a.mkv" };
    EXPECT_EQ(Parsed(line).Names,
        QStringList({ "/films/-platformpluginpath", "/films/-name", "/films/evil", "/films/a.mkv" }));
    EXPECT_EQ(TCommandLine::ForToolkit(line), QList<QByteArray>({ "--session", "10ab", "-reverse" }));
}

// What one start hands over to another, which runs in another folder.
TEST(CommandLine, ItsArgumentsMeanTheSameEverywhere)
{
    const TCommandLine line = Parsed({ "a.mkv", "b\xff.avi", "http://host/a b?c", "*.mp3", "skin.vsf", "/SUB", "s.srt",
        "/START", "1500", "/CLOSE", "/FULLSCREEN", "/DESKTOP", "/CH:RIGHT", "/CH:ALL", "/HDTVWDM", "/SKININI",
        "Small.ini", "__DEL_UPDATE", "/ADD" });
    EXPECT_EQ(line.Names.size(), 4);
    EXPECT_EQ(Parsed(line.Arguments(), "/elsewhere"), line);
    EXPECT_EQ(Parsed(Parsed({}).Arguments()), TCommandLine());
}

TEST(CommandLine, NamesStandForWhatIsThere)
{
    QTemporaryDir folder;
    const auto name = [&](const char* text) { return folder.path() + '/' + text; };
    for (const char* file : { "Show 10.avi", "show 9.avi", "a[1].mkv", "b*.avi", ".hidden.avi", "notes.txt" })
        ASSERT_TRUE(WriteFile(name(file), "x"));

    const struct {
        const char* What;
        QStringList Given, Found;
    } cases[] = {
        { "a pattern, in the order of people", { name("*.avi") },
            { name("b*.avi"), name("show 9.avi"), name("Show 10.avi") } },
        { "brackets aren't wild", { name("a[1].mkv") }, { name("a[1].mkv") } },
        { "an existing name goes first", { name("b*.avi") }, { name("b*.avi") } },
        { "a missing name stays alone", { name("gone.avi") }, { name("gone.avi") } },
        { "but not before others", { name("--fullscreen"), name("notes.txt") }, { name("notes.txt") } },
        { "nor behind them", { name("notes.txt"), name("gone.avi"), "http://host/a" },
            { name("notes.txt"), "http://host/a" } },
        { "an address alone", { "http://host/a?b" }, { "http://host/a?b" } },
    };
    for (const auto& each : cases)
        EXPECT_EQ(FindNames(each.Given), each.Found) << each.What;
}
