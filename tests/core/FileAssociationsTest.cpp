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
        EXPECT_TRUE(ReadFile(name)->contains(type + "=vantorel.desktop;former.desktop;\n")) << Text(name);
    EXPECT_TRUE(ReadFile(list)->contains(type + "=vantorel.desktop;vantorel-add.desktop;\n")) << Text(list);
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
    const QString entry = DataHome() + "applications/vantorel.desktop";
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

TEST_F(FileAssociations, TheEntryOfAnInstalledPlayerIsNotHidden)
{
    const QString prefix = ConfigHome() + "prefix/", entry = DataHome() + "applications/vantorel.desktop";
    RegisterOwnFileTypes({});
    ASSERT_TRUE(FileExists(entry));

    SetFoldersForTests(prefix + "lib/vantorel", UserFolder());
    MakeFolders(prefix + "lib/vantorel");
    MakeFolders(prefix + "share/applications");
    WriteFile(prefix + "share/applications/vantorel.desktop", "installed");
    EXPECT_EQ(RegisterOwnFileTypes({}), "");
    EXPECT_FALSE(FileExists(entry));

    qputenv("XDG_DATA_HOME", (prefix + "share").toUtf8()); // installed into the person's own folder
    EXPECT_EQ(RegisterOwnFileTypes({}), "");
    EXPECT_EQ(Text(prefix + "share/applications/vantorel.desktop"), "installed");
}
