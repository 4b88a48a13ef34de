// The windows that tell what a file is, how it is played, and why it isn't. Each is made when it is asked for, and
// there is one of each kind.
#pragma once

#include "engine/Listeners.h"

#include <functional>
#include <memory>

class Filter;
struct TGraphReport;
struct TPlayer;

class TInformation : TPlayerListener {
public:
    explicit TInformation(TPlayer& player);
    ~TInformation() override;

    // Each of these closes its window when that is open. The last two need an open item.
    void ToggleFileInfo(int entry = -1); // a row of the playlist; -1: the open item
    void TogglePlayInfo();
    void ToggleFilterInfo();
    bool HasItem() const;

    // The filter's own pages; one that has none is shown in the window of all filters.
    void ShowFilterSettings(const std::shared_ptr<Filter>& filter);
    std::function<void()> ShowSoundDecoder = [] {}; // those of the player's own decoder are a page of the preferences

    void ShowReport(const TGraphReport& why);
    void ShowAbout();

private:
    void ItemOpened() override;
    void ItemCloses() override;
    void Heartbeat(bool isSlow) override;

    TPlayer& player;
};
