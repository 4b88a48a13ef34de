#include "engine/OptionPresets.h"
#include "engine/PlaybackOptions.h"
#include "tests/engine/Bench.h"

TEST(OptionPresets, TheChoiceIsStoredAndOnlySomeOpenTheItemAgain)
{
    const QString song = Song("song.mp3", 60);
    Bench bench;
    const TSettingsKey identity = bench.Settings.OpenIdentity(), presets = identity.Open("OptionList");
    presets.Open("Quiet").WriteInteger({}, 5);
    presets.Open("Quiet").WriteInteger("VolumeLevel", 30);
    presets.Open("Afresh").WriteInteger({}, 1);
    presets.Open("Afresh").WriteBool("__ReOpenOptionSelect", true);
    EXPECT_EQ(OptionPresetNames(bench.Settings), QStringList({ "Afresh", "Quiet" }));
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));

    EXPECT_TRUE(bench.Opening->SelectOptionPreset("Quiet", true));
    EXPECT_EQ(bench.Playback->Options.VolumeLevel, 30);
    EXPECT_EQ(identity.ReadString("SelOptionName"), "Quiet");
    EXPECT_FALSE(bench.Opening->IsUnderWay());

    EXPECT_TRUE(bench.Opening->SelectOptionPreset("Afresh", true));
    EXPECT_TRUE(bench.Until([&] { return bench.Opened.size() == 2; }));
}

TEST(OptionPresets, ATemplateReplacesTheCurrentSetOnlyIfItIsThere)
{
    Bench bench;
    bench.Settings.OpenIdentity().Open("OptionList\\Shared").WriteBool("__CopyThenSelect", true);
    bench.Playback->Options.VolumeLevel.Set(70);
    EXPECT_FALSE(bench.Opening->SelectOptionPreset("Shared", true));
    EXPECT_EQ(bench.Settings.OpenArea().ReadInteger("VolumeLevel"), 70);

    bench.Settings.OpenRoot().Open("OptionList\\Shared").WriteInteger("Play1stSec", 9);
    EXPECT_TRUE(bench.Opening->SelectOptionPreset("Shared", true));
    EXPECT_EQ(CurrentOptionPreset(bench.Settings), BasePreset);
    EXPECT_EQ(bench.Playback->Options.Play1stSec, 9);
    EXPECT_EQ(bench.Playback->Options.VolumeLevel, 100);
}

TEST(OptionPresets, ARecordingChoosesOneByItsCodec)
{
    const QString film = Media("recording.ts", "-f lavfi -i testsrc=s=160x120:r=25:d=2 -c:v mpeg2video");
    Bench bench;
    const TSettingsKey preset = bench.Settings.OpenIdentity().Open("OptionList").Open("Television");
    preset.WriteBool("__AfterOptionUseFCC", true);
    preset.WriteString("__AfterOptionFCCStr", "MPG2");
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(CurrentOptionPreset(bench.Settings), "Television");
}
