// skin/SoundFeed.h
// The sound that is being heard, for the controls that draw it.
#pragma once

#include "audio/visual/SoundWindow.h"

#include <atomic>
#include <memory>

class TSoundOutlets;
struct TSoundTap;

class TSoundFeed {
public:
    TSoundOutlets* Outlets = nullptr; // of the audio transforms

    // With every heartbeat. Sound that passes no transform is taken from the mixer.
    void Listen(bool isWanted);

    TSoundWindow& Heard() const { return shared->Heard; }

private:
    struct TShared { // with the sound's thread
        TSoundWindow Heard;
        std::atomic<Time> TappedAt = 0;
    };
    const std::shared_ptr<TShared> shared = std::make_shared<TShared>();
    std::shared_ptr<const TSoundTap> tap;
};
