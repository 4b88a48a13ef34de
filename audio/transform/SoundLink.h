// What the player and its audio transforms share. Read on the sound's thread for every block.
#pragma once

#include "audio/AudioOptions.h"
#include "audio/SoundOutlets.h"

struct TSoundLink {
    const TAudioOptions& Options;

    // These belong to the playback's options.
    const TOption<bool>&AudioRmLeft, &AudioRmRight, &AudioMergeRL;
    const TOption<int>& AudioPitch;

    std::atomic<int> AudioSyncOffset = 0; // ms by which the sound comes later
    std::atomic<int> GainPercent = 100;   // of the automatic gain; the next item goes on with it
    TSoundOutlets Outlets = {};
};
