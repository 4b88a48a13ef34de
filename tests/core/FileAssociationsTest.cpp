#include "core/desktop/FileAssociations.h"
#include "platform/text/DesktopFolders.h"
#include "tests/FreshMachine.h"

namespace {

class FileAssociations : public FreshMachine {
protected:
    FileAssociations()
    {
        qunsetenv("XDG_CONFIG_HOME");
        qunsetenv("XDG_DATA_HOME");
        qputenv("XDG_CURRENT_DESKTOP", "Some:Other");
        MakeFolders(ConfigHome());
    }

    static std::string Text(const QString& name) { return ReadFile(name).value_or("missing").toStdString(); }
    static bool HasFilms() { return ListAssociations({ "MKV" }).at(0).IsOurs; }

    const QString matroska = ListAssociations({ "MKV" }).at(0).Types.front();
};

} // namespace

TEST_F(FileAssociations, ATypeIsTakenAndGivenBackAndNothingElseChanges)
{
    const QByteArray type = matroska.toUtf8(), former = "[Default Applications]\n" + type + "=former.desktop;\n";
    const QByteArray general = "# mine\n[Added Associations]\ntext/plain = a.desktop\n\n" + former;
    const QString list = ConfigHome() + "mimeapps.list", ofDesktop = ConfigHome() + "other-mimeapps.list";
    WriteFile(list, general);
    WriteFile(ofDesktop, former);
    EXPECT_FALSE(HasFilms());

    for (int times = 0; times < 2; times++)
        EXPECT_EQ(SaveAssociations({ { matroska, true } }), "");
    EXPECT_TRUE(HasFilms());
    for (const QString& name : { list, ofDesktop })
        EXPECT_TRUE(ReadFile(name)->contains(type + "=vantorel-built.desktop;former.desktop;\n")) << Text(name);
    EXPECT_TRUE(ReadFile(list)->contains(type + "=vantorel-built.desktop;vantorel-built-add.desktop;\n")) << Text(list);
    EXPECT_FALSE(FileExists(ConfigHome() + "some-mimeapps.list"));

    EXPECT_EQ(SaveAssociations({ { matroska, false } }), "");
    EXPECT_FALSE(HasFilms());
    EXPECT_EQ(Text(list), general.toStdString());
    EXPECT_EQ(Text(ofDesktop), former.toStdString());

    RemoveFile(list);
    MakeFolders(list);
    EXPECT_TRUE(SaveAssociations({ { matroska, true } }).contains(list));
}

TEST_F(FileAssociations, OnlyMediaIsOfferedAndEachTypeOnce)
{
    const auto rows = ListAssociations({ "MPG", "ZIP", "TS", "MPEG", "NOSUCH" });
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0].Extensions.join(' '), ".mpg .mpeg");
    EXPECT_EQ(rows[1].Types.join(' ').toLower(), "video/mp2t");
}

TEST_F(FileAssociations, OwnFilesAreWrittenWhenTheyDifferAndNeverByAPortablePlayer)
{
    const QString entry = DataHome() + "applications/vantorel-built.desktop";
    const QString icon = DataHome() + "icons/hicolor/16x16/apps/vantorel.png";
    SetPortable(true);
    RegisterOwnFileTypes({ { 16, "old" } });
    SaveAssociations({ { matroska, true } });
    EXPECT_FALSE(FolderExists(DataHome()));

    SetPortable(false);
    EXPECT_EQ(RegisterOwnFileTypes({ { 16, "old" } }), "");
    EXPECT_FALSE(ReadFile(entry)->contains("video/"));
    EXPECT_FALSE(FileExists(ConfigHome() + "mimeapps.list"));

    const auto first = LookAt(entry);
    EXPECT_EQ(RegisterOwnFileTypes({ { 16, "new" } }), "");
    EXPECT_EQ(LookAt(entry), first);
    EXPECT_EQ(Text(icon), "new");
}

// Whether it lies under a prefix of the system or in the person's own folder.
TEST_F(FileAssociations, AnInstalledPlayerIsNeverHiddenByOneThatWasBuilt)
{
    const QString applications = DataHome() + "applications/", entry = applications + "vantorel.desktop";
    MakeFolders(applications);
    WriteFile(entry, "Icon=vantorel\nActions=Open;Add;\n"); // as players that were built once wrote it
    RegisterOwnFileTypes({});
    EXPECT_FALSE(FileExists(entry));
    EXPECT_FALSE(ReadFile(applications + "vantorel-built.desktop")->contains("NoDisplay"));

    WriteFile(entry, "installed");
    RegisterOwnFileTypes({});
    EXPECT_EQ(Text(entry), "installed");
    EXPECT_TRUE(ReadFile(applications + "vantorel-built.desktop")->contains("\nNoDisplay=true\nIcon="));
}

TEST_F(FileAssociations, WhatTheSystemGivesToAnInstalledPlayerCanGoToTheNext)
{
    const QString prefix = ConfigHome() + "prefix/", applications = prefix + "share/applications/";
    SetFoldersForTests(prefix + "lib/vantorel", UserFolder());
    MakeFolders(prefix + "lib/vantorel");
    MakeFolders(prefix + "share/vantorel");
    MakeFolders(applications);
    qputenv("XDG_DATA_DIRS", (prefix + "share:/usr/share").toUtf8());
    WriteFile(applications + "vantorel.desktop", "[Desktop Entry]\nName=Ours\n");
    WriteFile(applications + "other.desktop", "[Desktop Entry]\nName=Other\n");
    WriteFile(applications + "mimeinfo.cache",
        "[MIME Cache]\n" + matroska.toUtf8() + "=gone.desktop;vantorel.desktop;other.desktop;\n");
    EXPECT_EQ(RegisterOwnFileTypes({ { 16, "icon" } }), "");
    EXPECT_FALSE(FolderExists(DataHome())); // nothing stays behind when it is removed
    EXPECT_TRUE(HasFilms());
    EXPECT_EQ(ListAssociations({ "MKV" }).at(0).Program, "Ours");

    EXPECT_EQ(SaveAssociations({ { matroska, false } }), "");
    EXPECT_FALSE(HasFilms());
    EXPECT_EQ(ListAssociations({ "MKV" }).at(0).Program, "Other");
    EXPECT_EQ(SaveAssociations({ { matroska, true } }), "");
    EXPECT_TRUE(HasFilms());
}

TEST_F(FileAssociations, APlayerInstalledWhereDesktopsDontLookEntersItself)
{
    const QString prefix = ConfigHome() + "opt/";
    SetFoldersForTests(prefix + "lib/vantorel", UserFolder());
    MakeFolders(prefix + "lib/vantorel");
    MakeFolders(prefix + "share/vantorel");
    MakeFolders(prefix + "share/applications");
    WriteFile(prefix + "share/applications/vantorel.desktop", "[Desktop Entry]\nName=Unseen\n");
    qputenv("XDG_DATA_DIRS", "/usr/share");
    EXPECT_EQ(RegisterOwnFileTypes({}), "");
    EXPECT_EQ(SaveAssociations({ { matroska, true } }), "");
    EXPECT_TRUE(HasFilms());
    EXPECT_EQ(ListAssociations({ "MKV" }).at(0).Program, "The Vantorel");
}
