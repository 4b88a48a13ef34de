// The devices for sound that a person has chosen, by their numbers in a list of all. Devices come and go, and places in
// such a list with them: so a chosen one keeps its number, also while it is missing. Then the usual device plays.
#pragma once

#include "core/settings/Unlisted.h"
#include "platform/sound/SoundDevices.h"

#include <map>

struct TNumberedDevice : SoundDevice {
    bool IsMissing = false;
    QString Text() const; // what a person reads
};

struct TSoundDeviceOptions : TOptionGroup {
    TOption<int> AudioOutDevice { *this, "AudioOutDevice_1", 0 };
    TOption<int> DVDAudioDevice { *this, "DVDAudioDevice", 0 };       // 0: as other items
    TOption<int> AltAudioOutDevice { *this, "AltAudioOutDevice", 0 }; // plays along; 0: none

    // Which devices these numbers mean: a line for each, with its number, id and name.
    TRemembered<QString> SoundDeviceIds { *this, "SoundDeviceIds", {} };

    // Behind the devices of the machine stand two that play nothing. They are other filters, and need another graph.
    static constexpr auto DecodedSilence = u"null", RawSilence = u"file:";
    static bool IsSilence(const QString& id) { return id == DecodedSilence || id == RawSilence; }

    // Numbers the devices that are there, as SoundDevices and KnownSoundDevices tell them. Nothing, if none was told.
    std::map<int, TNumberedDevice> Numbered(std::vector<SoundDevice> present) const;
    void Keep(const std::vector<SoundDevice>& present); // after a choice

    int NumberFor(bool isDVD) const { return isDVD && DVDAudioDevice ? DVDAudioDevice : AudioOutDevice; }
    // The device's id; without a number, or for one that none ever had, that of the usual one. May ask the machine.
    QString IdOf(int number);
    QString SilenceOf(int number); // what a person reads for one that plays nothing; empty for all others
};
