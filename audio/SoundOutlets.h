// Where later rooms get at the sound of whatever plays: plug-ins change it, recorders and visualisations take copies.
// They come and go on any thread, and are called on the sound's own, without a lock.
#pragma once

#include "audio/SoundBlock.h"

#include <functional>
#include <list>
#include <memory>
#include <mutex>

class IAudioDspPlugins {
public:
    virtual ~IAudioDspPlugins() = default;
    virtual void RunAudioDspPlugins(TSoundBlock& block) = 0; // depth and number of frames may change
};

struct TSoundTap {
    enum TPlace {
        BeforeProcess, // converted, before the effects
        AfterProcess,  // as it goes to the renderer, some tenths of a second before it is heard
        WhenHeard,     // what sounds from this moment on, as far as it is known; the stretches overlap
    };
    TPlace Place = AfterProcess;
    // When it is heard, `time` is stream time. Else it is the position in the media of the picture that it goes with.
    std::function<void(const TSoundBlock& block, int64_t time)> Take;
    // Before its first block it gets what has passed from this position on. That is about to be heard.
    std::optional<int64_t> Since = {};
    // The stream was flushed: nobody will hear what this tap got from that position on.
    std::function<void(int64_t position)> TakeBack = {};
};

// The last second that passed a place, for taps that are yet to come.
class TRecentSound {
public:
    void Keep(const TSoundBlock& block, int64_t position);
    void Clear() { blocks.clear(); }
    void Repeat(const TSoundTap& tap) const;

private:
    struct TKept {
        TSoundBlock Block;
        int64_t Position = 0;
    };
    std::list<TKept> blocks; // the oldest first
};

class TSoundOutlets {
public:
    // Both hold for as long as the object lives.
    void AddTap(const std::shared_ptr<const TSoundTap>& tap);
    void SetPlugins(const std::shared_ptr<IAudioDspPlugins>& plugins);

    // Whoever seeks a moment early, so that no gap is heard, says what is heard until then: the next flush takes back
    // only what lies behind that position.
    void KeepUntil(int64_t position);

    // For the transform.
    std::shared_ptr<IAudioDspPlugins> Plugins() const;
    bool IsTapped(TSoundTap::TPlace place) const;
    void Feed(TSoundTap::TPlace place, const TSoundBlock& block, int64_t time, const TRecentSound& before = {});
    void TakeBack(int64_t from);

private:
    struct TKnownTap {
        std::weak_ptr<const TSoundTap> Tap;
        TSoundTap::TPlace Place;
        bool IsNew = true;
    };

    mutable std::mutex lock; // guards what follows
    std::vector<TKnownTap> taps;
    std::optional<int64_t> keptUntil;
    std::weak_ptr<IAudioDspPlugins> plugins;
};
