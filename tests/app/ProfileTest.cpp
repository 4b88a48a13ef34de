/*
 * Checks what a start settles in the settings store before a window exists: which identity and set
 * of options are used, what a shipped Autorun.inf forces or proposes, and which lists and folders
 * are put in place. A profile is made after the file it reads is shipped, SelectSettingsProfile()
 * then points the settings at the right keys, and only after that are options read or written. The
 * later tests store lists, write them again and see what is left.
 */
#include "app/start/Profile.h"
#include "app/start/FirstSettings.h"
#include "audio/AutoVisList.h"
#include "audio/EqualizerPresets.h"
#include "capture/ChannelLists.h"
#include "tests/FreshMachine.h"

using Profile = FreshMachine;

TEST_F(Profile, ADistributorDecides)
{
    Ship("Autorun.inf",
        "[Vantorel]\nIdentfyKey=Kiosk\n"
        "[Option]\nVolumeLevel=50\nSkinFolder=Red.vsf\n"
        "[DefOption]\nMinToTray=0\nHideMouse=0\n");
    const TProfile profile;
    profile.SelectSettingsProfile(Settings);
    EXPECT_EQ(Settings.OpenIdentity().Path(), "\\Software\\Vantorel\\Kiosk");

    const TSettingsKey area = Settings.OpenArea();
    // Both values stand for a user's own choice. The one under [Option] is overwritten and the one
    // under [DefOption] is kept.
    area.WriteInteger("VolumeLevel", 10);
    area.WriteInteger("MinToTray", 1);
    profile.WriteOptions(Settings);
    EXPECT_EQ(area.ReadValue("VolumeLevel"), QVariant(50)); // forced, at every start
    EXPECT_EQ(area.ReadValue("SkinFolder"), QVariant("Red.vsf"));
    EXPECT_EQ(area.ReadInteger("MinToTray"), 1); // only proposed
    // Nobody stored this option, so the shipped 0 is used, ahead of the fallback 1 given in the
    // call.
    EXPECT_EQ(area.ReadOptionInteger("HideMouse", 1), 0);
}

TEST_F(Profile, TheChosenSetOfOptionsIsUsed)
{
    const TProfile profile;
    profile.SelectSettingsProfile(Settings);
    EXPECT_FALSE(TProfile::IsSingleInstance(Settings)); // the very first start
    Settings.OpenArea().WriteInteger("HideMouse", 1);
    // One stored option is enough to turn the answer.
    EXPECT_TRUE(TProfile::IsSingleInstance(Settings));

    Settings.OpenIdentity().WriteString("SelOptionName", "Living room");
    // The name is only looked up here, so it has to be selected again after each change.
    profile.SelectSettingsProfile(Settings);
    EXPECT_TRUE(Settings.OpenArea().Path().endsWith("\\OptionList\\Living room"));
    // Wins over the name, which is still stored.
    Settings.OpenIdentity().WriteBool("StartBasicConfig", true);
    profile.SelectSettingsProfile(Settings);
    EXPECT_TRUE(Settings.OpenArea().Path().endsWith("\\OptionArea"));
}

TEST_F(Profile, TemporarySettingsAreForgottenButNeverThoseOfOthers)
{
    Settings.Open("\\Software\\Vantorel\\Other").WriteInteger("Kept", 1);
    // Without a key of its own the program shares the usual settings, so nothing may be forgotten;
    // with "Trial" they are its own and go.
    for (const char* identity : { "IdentfyKey=\n", "IdentfyKey=Trial\n" }) {
        // Replaces the file of the round before, so the profile has to be made anew.
        Ship("Autorun.inf", QByteArray("[Vantorel]\nTempRegistry=1\n") + identity);
        const TProfile profile;
        profile.SelectSettingsProfile(Settings);
        Settings.OpenArea().WriteInteger("HideMouse", 1);
        profile.ForgetTemporary(Settings);
        EXPECT_EQ(Settings.OpenArea().ValueExists("HideMouse"), profile.IdentfyKey.isEmpty());
        EXPECT_EQ(Settings.Open("\\Software\\Vantorel\\Other").ReadInteger("Kept"), 1);
    }
}

TEST_F(Profile, StoredListsFollowTheDocumentsFolder)
{
    const QString home = QDir::homePath(), list = "/Vantorel/PlayList/Songs.vpl";
    const auto start = [&](const QByteArray& documents) {
        // A failed ASSERT in here leaves only this lambda and not the test.
        ASSERT_TRUE(MakeFolders(home + "/config"));
        ASSERT_TRUE(WriteFile(home + "/config/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"$HOME/" + documents + "\"\n"));
        SetFoldersForTests(ProgramFolder(), UserFolder()); // another program looks them up anew
        InstallFirstSettings(Settings);
        // Once this last folder exists, the work before it is done and the lists can be looked at.
        const QString madeLast = home + '/' + documents + "/Vantorel/Capture";
        ASSERT_TRUE(Until([&] { return LookAt(madeLast).has_value(); }));
    };
    // The environment belongs to the whole process, so it is put back at the end. A null value
    // means it was not set, which is not the same as empty.
    const QByteArray before = qgetenv("XDG_CONFIG_HOME");
    qputenv("XDG_CONFIG_HOME", (home + "/config").toUtf8());
    start("Belgeler");
    ASSERT_TRUE(WriteFile(home + "/Belgeler" + list, "x"));
    start("Dokumente");
    EXPECT_TRUE(LookAt(home + "/Dokumente" + list));
    start("Belgeler");
    EXPECT_TRUE(LookAt(home + "/Belgeler" + list));

    // The new place already has a list folder, so the old one stays where it is and nothing is
    // mixed.
    ASSERT_TRUE(MakeFolders(home + "/Documents/Vantorel/PlayList")); // somebody's lists are there already
    start("Documents");
    EXPECT_TRUE(LookAt(home + "/Belgeler" + list));
    before.isNull() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", before);
}

TEST_F(Profile, PresetsComeOnceAndCanBeRestored)
{
    const TSettingsKey list = Settings.OpenIdentity().Open("EqulizerList");
    InstallEqualizerPresets(Settings, false);
    EXPECT_EQ(list.GetKeyNames().size(), 19);
    EXPECT_EQ(list.Open("Full Treble").ReadInteger("9"), 90);

    list.DeleteKey("Rock");
    list.Open("Pop").WriteInteger("0", 33);
    // A second start must not bring back a deleted preset or undo an edited one.
    InstallEqualizerPresets(Settings, false);
    EXPECT_FALSE(list.KeyExists("Rock"));
    // With true both come back: Rock exists again, and band 0 of Pop is -10 and no longer 33.
    InstallEqualizerPresets(Settings, true);
    EXPECT_TRUE(list.KeyExists("Rock"));
    EXPECT_EQ(list.Open("Pop").ReadInteger("0"), -10);
}

TEST_F(Profile, AListThatIsShortenedGetsNothingBack)
{
    const TSettingsKey identity = Settings.OpenIdentity();
    // Three entries first, then one. Without clearing, the second and third would be read back
    // too.
    WriteAutoVisList(identity, { { 1, 2 }, { 3, 4 }, { 5, 6 } });
    const std::vector<TVisualChoice> visuals { { 7, 40000 } };
    WriteAutoVisList(identity, visuals);
    EXPECT_EQ(ReadAutoVisList(identity), visuals);
    // Two numbers share one value: 7 * 65536 + 40000 = 498752. 40000 is above 32767, so the lower
    // half must be read without a sign.
    EXPECT_EQ(identity.Open("AutoVisList").ReadInteger("0"), 7 << 16 | 40000);

    WriteChannelList(identity, TChannelSource::Cable, { { 7, "News" }, { 9, "Sport", 2 }, { 11 } });
    // Chosen to be awkward: an empty name, a name with "=" in it, and numbers out of order that
    // must keep that order.
    const std::vector<TChannel> channels { { 11, {}, 5 }, { 7, "a=b" } };
    WriteChannelList(identity, TChannelSource::Cable, channels);
    EXPECT_EQ(ReadChannelList(identity, TChannelSource::Cable), channels);
    // Each source has its own list, so writing the cable channels leaves this one empty.
    EXPECT_TRUE(ReadChannelList(identity, TChannelSource::Antenna).empty());
}
