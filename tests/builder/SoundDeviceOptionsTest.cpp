#include "engine/builder/SoundDeviceOptions.h"

#include <gtest/gtest.h>

namespace {

const SoundDevice usual, screen { "pulse:screen", "Screen" }, headset { "pulse:headset", "Headset" },
    speaker { "pulse:speaker", "Speaker" };

// "0 ", "1 Screen" and so on; a missing one in brackets.
QString ListOf(const TSoundDeviceOptions& options, const std::vector<SoundDevice>& present)
{
    QStringList list;
    for (const auto& [number, device] : options.Numbered(present)) {
        const QString name = options.IsSilence(device.id) ? "-" : device.name;
        list += QString::number(number) + (device.IsMissing ? '(' + name + ')' : name);
    }
    return list.join(' ');
}

} // namespace

TEST(SoundDeviceOptions, AChosenDeviceKeepsItsNumberWhileOthersComeAndGo)
{
    TSoundDeviceOptions options;
    EXPECT_EQ(ListOf(options, { usual, screen, headset }), "0 1Screen 2Headset 3- 4-");
    options.AudioOutDevice.Set(2);
    EXPECT_EQ(ListOf(options, { usual, screen }), "0 1Screen 2- 3-"); // stored without an id
    options.Keep({ usual, screen, headset });
    EXPECT_EQ(options.IdOf(2), headset.id);
    EXPECT_EQ(ListOf(options, { usual, screen }), "0 1Screen 2(Headset) 3- 4-");
    EXPECT_EQ(ListOf(options, { usual }), "0 1- 2(Headset) 3-");
    EXPECT_EQ(ListOf(options, { usual, headset, speaker, screen }), "0 1Speaker 2Headset 3Screen 4- 5-");

    // Silence is a choice like others.
    options.AudioOutDevice.Set(3);
    options.Keep({ usual, screen });
    EXPECT_EQ(ListOf(options, { usual, screen, headset, speaker }), "0 1Screen 2Headset 3- 4Speaker 5-");
    EXPECT_TRUE(options.IsSilence(options.IdOf(3)));
    options.AudioOutDevice.Set(0);
    EXPECT_EQ(options.IdOf(options.NumberFor(false)), "");
}
