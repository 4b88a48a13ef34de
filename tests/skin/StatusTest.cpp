#include "skin/SkinOptions.h"
#include "skin/StatusDisplay.h"
#include "tests/skin/Tools.h"

#include <cmath>
#include <numbers>

namespace {

TEST(StatusDisplay, FillsLabels)
{
    TMadePlayer player;
    TSkinOptions options;
    const TStatusDisplay status(player, options);
    EXPECT_EQ(status.Text(LabelTotalTime, false), "00:00:00");
    EXPECT_EQ(status.Text(LabelAudioType, false), "none");
    EXPECT_EQ(status.Text(LabelAudioBitRate, false), "");
    EXPECT_TRUE(status.Text(LabelPlayTime, false)->contains(':')) << "the clock";

    player.Open("/films/a.MKV", true);
    player.Item.Duration = 4000 * second;
    player.Item.Position = 1000 * second;
    player.Item.RepeatEnd = 61 * second;
    player.Item.Sound = {
        .Type = "ac3", .TypeCode = 3, .Tag = "2000", .CodecChannels = 5, .BitRate = 10'000, .SampleRate = 44100
    };
    struct TCase {
        int Kind;
        const char* Text;
        bool AsNumber = false;
    };
    for (const TCase& each : std::initializer_list<TCase> {
             { LabelPlayTime, "00:16:40" },
             { LabelLeftTime, "00:50:00" },
             { LabelTotalTime, "01:06:40" },
             { LabelPercentTime, "(25.00%)" },
             { MinLabelLeftTime, "50:00" },
             { MinLabelTotalTime, "66:40" },
             { LabelRepeatStart, "00:00:00" },
             { LabelRepeatEnd, "00:01:01" },
             { LabelFileType, ".MKV" },
             { LabelAudioType, "ac3" },
             { LabelAudioType, "3", true },
             { LabelAudioCodecNumCh, "6" },
             { LabelAudioBitRate, "0" },
             { LabelAudioSmpRate, "44.1" },
             { LabelAudioBPS, "" },
             { LabelEqPresetList, "Default" },
         })
        EXPECT_EQ(status.Text(each.Kind, each.AsNumber), each.Text) << each.Kind;
    EXPECT_EQ(status.Text(LabelTotalTime, false, 90 * second), "00:01:30") << "where the mouse points";
    EXPECT_FALSE(status.Text(LabelTitle, false));
}

} // namespace
