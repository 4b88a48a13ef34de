#include "platform/text/Files.h"
#include "platform/text/FileName.h"

#include <QScopeGuard>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <fcntl.h>
#include <future>
#include <sys/stat.h>
#include <unistd.h>

namespace {

class Files : public testing::Test {
protected:
    QTemporaryDir place;
    const QString folder = place.path() + '/';

    QStringList Names(const std::vector<FileEntry>& entries) const
    {
        QStringList names;
        for (const FileEntry& entry : entries)
            names += NameInFolder(entry.Name);
        return names;
    }
};

} // namespace

TEST_F(Files, NamesThatAreNotUtf8AreFoundOpenedAndRemoved)
{
    const QString name = folder + NameFromNative("caf\xE9.avi");
    ASSERT_TRUE(WriteFile(name, "film"));
    ASSERT_EQ(ListFolder(folder).size(), 1u);
    const FileEntry entry = ListFolder(folder)[0];
    EXPECT_EQ(entry.Name, name);
    EXPECT_EQ(entry.Size, 4);
    EXPECT_FALSE(entry.IsFolder);
    EXPECT_EQ(ReadFile(name), "film");
    EXPECT_TRUE(RenameFile(name, name + "2"));
    EXPECT_FALSE(FileExists(name));
    EXPECT_TRUE(RemoveFile(name + "2"));
    EXPECT_TRUE(ListFolder(folder).empty());
}

TEST_F(Files, AFolderIsListedInTheOrderOfNames)
{
    for (const char* name : { "b10", "b9", "B1", ".hidden" })
        ASSERT_TRUE(WriteFile(folder + name, ""));
    ASSERT_TRUE(MakeFolders(folder + "a/b/c/"));
    EXPECT_EQ(Names(ListFolder(folder)), QStringList({ ".hidden", "a", "B1", "b9", "b10" }));
    EXPECT_TRUE(FolderExists(folder + "a/b/c"));
    EXPECT_FALSE(MakeFolders(folder + "b9/c"));
    EXPECT_TRUE(ListFolder(folder + "missing").empty());
}

TEST_F(Files, NobodyElseLooksIntoFoldersOfSettings)
{
    const auto restore = qScopeGuard([before = qgetenv("XDG_DATA_HOME")] { qputenv("XDG_DATA_HOME", before); });
    qputenv("XDG_DATA_HOME", (folder + "local/share").toUtf8());
    ASSERT_TRUE(MakeFolders(folder + "local/share/applications") && MakeFolders(folder + "localized"));
    const auto othersMay = [&](const char* name) {
        return bool(QFile::permissions(folder + name) & (QFile::ReadOther | QFile::ExeOther));
    };
    for (const char* name : { "local", "local/share", "local/share/applications" })
        EXPECT_FALSE(othersMay(name)) << name;
    EXPECT_TRUE(othersMay("localized"));
}

TEST_F(Files, FoldersThatRootMakesInAPersonsOwnAreTheirs)
{
    constexpr uid_t person = 65534;
    if (geteuid() != 0)
        GTEST_SKIP() << "only root may";
    ASSERT_EQ(chown(NativeName(folder), person, gid_t(-1)), 0);
    ASSERT_TRUE(MakeFolders(folder + ".config/vantorel"));
    struct stat found;
    ASSERT_EQ(stat(NativeName(folder + ".config/vantorel"), &found), 0);
    EXPECT_EQ(found.st_uid, person);
}

TEST_F(Files, CaseIsIgnoredOnlyWhereNothingIsExact)
{
    ASSERT_TRUE(MakeFolders(folder + "Skins"));
    ASSERT_TRUE(WriteFile(folder + "Skins/Main.ini", ""));
    EXPECT_EQ(FindIgnoringCase(folder + "SKINS/main.INI"), folder + "Skins/Main.ini");
    ASSERT_TRUE(WriteFile(folder + "Skins/main.ini", ""));
    EXPECT_EQ(FindIgnoringCase(folder + "skins/main.ini"), folder + "Skins/Main.ini");
    EXPECT_EQ(FindIgnoringCase(folder + "Skins/main.ini"), folder + "Skins/main.ini");
    EXPECT_EQ(FindIgnoringCase(folder + "Skins/other.ini"), "");
    // Another system takes accents apart.
    ASSERT_TRUE(WriteFile(folder + QStringLiteral("각.smi").normalized(QString::NormalizationForm_D), ""));
    EXPECT_NE(FindIgnoringCase(folder + QStringLiteral("각.SMI")), "");
}

TEST_F(Files, WritingKeepsLinksAndPermissionsAndLeavesNothingBehind)
{
    ASSERT_TRUE(WriteFile(folder + "real", "old"));
    ASSERT_EQ(chmod(NativeName(folder + "real"), 0640), 0);
    ASSERT_EQ(symlink("real", NativeName(folder + "link")), 0);
    ASSERT_TRUE(WriteFile(folder + "link", "new"));
    EXPECT_EQ(ReadFile(folder + "real"), "new");
    struct stat found;
    ASSERT_EQ(lstat(NativeName(folder + "link"), &found), 0);
    EXPECT_TRUE(S_ISLNK(found.st_mode));
    ASSERT_EQ(stat(NativeName(folder + "real"), &found), 0);
    EXPECT_EQ(found.st_mode & 0777, 0640u);
    EXPECT_EQ(ListFolder(folder).size(), 2u);

    QString error;
    EXPECT_FALSE(WriteFile(folder + "missing/a", "x", &error));
    EXPECT_TRUE(error.startsWith(folder + "missing/a: ")) << qPrintable(error);
    ASSERT_TRUE(MakeFolders(folder + "folder"));
    EXPECT_FALSE(WriteFile(folder + "folder", "x"));
    EXPECT_EQ(ListFolder(folder).size(), 3u);
}

TEST_F(Files, AFileThatMayBeWrittenIsAlsoWrittenWhereItsFolderMayNot)
{
    const QString list = folder + "evening.m3u", other = folder + "other.m3u";
    for (const QString& name : { list, other })
        ASSERT_TRUE(WriteFile(name, "the old text"));
    ASSERT_EQ(chmod(NativeName(list), 0666) + chmod(NativeName(other), 0444) + chmod(NativeName(folder), 0555), 0);
    const uid_t person = geteuid();
    const auto restore = qScopeGuard([&] { EXPECT_EQ(seteuid(person) + chmod(NativeName(folder), 0700), 0); });
    if (person == 0) { // who may write everywhere
        constexpr uid_t nobody = 65534;
        ASSERT_EQ(chmod(NativeName(QDir::tempPath()), 0711) + seteuid(nobody), 0);
    }
    EXPECT_TRUE(WriteFile(list, "new"));
    EXPECT_EQ(ReadFile(list), "new");
    for (const QString& name : { other, folder + "missing.m3u" }) {
        EXPECT_FALSE(WriteFile(name, "new"));
        EXPECT_EQ(errno, EACCES) << qPrintable(name);
    }
}

TEST_F(Files, NothingIsOverwrittenOrMixedUp)
{
    ASSERT_TRUE(WriteFile(folder + "a", "a"));
    ASSERT_TRUE(WriteFile(folder + "b", "b"));
    EXPECT_FALSE(RenameFile(folder + "a", folder + "b"));
    EXPECT_EQ(ReadFile(folder + "b"), "b");
    EXPECT_FALSE(FileExists(folder + "a" + QChar(0) + ".avi"));
    EXPECT_FALSE(FileExists(folder));
    QFile file;
    EXPECT_FALSE(OpenFile(file, folder, QIODevice::ReadOnly));
    EXPECT_EQ(errno, EISDIR);
    EXPECT_FALSE(ReadFile(folder + "a", 0).has_value());
    EXPECT_TRUE(WriteFile(folder + QString(83, u'가') + ".m3u", "as long as a name can be"));
}

TEST_F(Files, ModesMeanWhatTheyMeanForQFile)
{
    const QString name = folder + "a";
    const auto write = [&](QIODevice::OpenMode mode, const char* text) {
        QFile file;
        return OpenFile(file, name, mode) && file.write(text) > 0;
    };
    EXPECT_FALSE(write(QIODevice::WriteOnly | QIODevice::ExistingOnly, "x"));
    EXPECT_TRUE(write(QIODevice::WriteOnly, "12345"));
    EXPECT_TRUE(write(QIODevice::Append, "6"));
    EXPECT_TRUE(write(QIODevice::ReadWrite, "ab"));
    EXPECT_EQ(ReadFile(name), "ab3456");
    EXPECT_FALSE(write(QIODevice::WriteOnly | QIODevice::NewOnly, "x"));
    EXPECT_TRUE(write(QIODevice::WriteOnly, "z"));
    EXPECT_EQ(ReadFile(name), "z");
}

TEST_F(Files, NobodyWaitsForTheWriterOfAPipe)
{
    const QByteArray pipe = NativeName(folder + "film.srt");
    ASSERT_EQ(mkfifo(pipe.constData(), 0600), 0);
    auto reading = std::async(std::launch::async, [&] { return ReadFile(folder + "film.srt"); });
    const bool waits = reading.wait_for(std::chrono::seconds(5)) == std::future_status::timeout;
    const int writer = open(pipe.constData(), O_RDWR | O_CLOEXEC); // frees who waits
    EXPECT_FALSE(waits);

    ASSERT_EQ(write(writer, "text", 4), 4);
    reading = std::async(std::launch::async, [&] { return ReadFile(folder + "film.srt"); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    close(writer);
    EXPECT_EQ(reading.get(), "text");
}

TEST_F(Files, TheUsersFolderComesBeforeTheShippedOne)
{
    ASSERT_TRUE(MakeFolders(folder + "program/data/Language"));
    ASSERT_TRUE(MakeFolders(folder + "user/language"));
    ASSERT_TRUE(WriteFile(folder + "program/data/Language/English.ini", "shipped"));
    ASSERT_TRUE(WriteFile(folder + "program/data/Language/Korean.ini", "shipped"));
    ASSERT_TRUE(WriteFile(folder + "user/language/english.ini", "own"));
    SetFoldersForTests(folder + "program", folder + "user");
    EXPECT_EQ(ReadFile(FindShipped("Language/English.ini")), "own");
    EXPECT_EQ(ReadFile(FindShipped("Language/KOREAN.ini")), "shipped");
    EXPECT_EQ(Names(ListShipped("Language")), QStringList({ "english.ini", "Korean.ini" }));
    EXPECT_EQ(FindShipped("../user/language/english.ini"), "");

    EXPECT_EQ(UserFolder(), folder + "user/");
    ASSERT_TRUE(WriteFile(folder + "program/VTLCfg.ini", ""));
    SetFoldersForTests(folder + "program", folder + "user");
    EXPECT_EQ(UserFolder(), folder + "program/");
    SetPortable(false);
    EXPECT_EQ(UserFolder(), folder + "user/");
}
