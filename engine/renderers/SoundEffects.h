// The player's side of the audio transforms: it makes them, and tells them what the options don't.
#pragma once

#include "engine/Listeners.h"

#include <functional>
#include <memory>

class Filter;
struct TPlayer;
struct TSoundLink;
class TSoundOutlets;
class TSettingsStore;
struct TFilterContext;

class TSoundEffects : TPlayerListener {
public:
    TSoundEffects(TPlayer& player, TSettingsStore& settings);

    std::function<std::shared_ptr<Filter>(const TFilterContext&)> TransformMaker() const; // for any thread

    // Milliseconds by which the sound comes later than the picture. Every item begins with 0.
    static constexpr int mostOffset = 600'000;
    int AudioSyncOffset() const;
    void SetAudioSyncOffset(int milliseconds);

    TSoundOutlets& Outlets();

private:
    void ItemOpened() override;

    const std::shared_ptr<TSoundLink> link;
};
