// Brings the sound that is being heard to whoever draws it.
#pragma once

#include "audio/visual/SoundWindow.h"

#include <atomic>
#include <memory>

class TSoundOutlets;
struct TSoundTap;

class TSoundFeed {
public:
    explicit TSoundFeed(std::shared_ptr<TSoundWindow> heard = std::make_shared<TSoundWindow>());

    TSoundOutlets* Outlets = nullptr; // of the audio transforms

    // With every heartbeat. Sound that passes no transform is taken from the mixer.
    void Listen(bool isWanted);

    TSoundWindow& Heard() const { return *shared->Heard; }

private:
    struct TShared { // with the sound's thread
        std::shared_ptr<TSoundWindow> Heard;
        std::atomic<Time> TappedAt = 0;
    };
    const std::shared_ptr<TShared> shared;
    std::shared_ptr<const TSoundTap> tap;
};
