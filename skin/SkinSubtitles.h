// What subtitles mean for the window: labels show the line, panels push it up, and a band below the picture is kept
// for it.
#pragma once

#include "engine/Player.h"

class TSkinSubtitles : TPlayerListener {
public:
    explicit TSkinSubtitles(TPlayer& player);

private:
    void Heartbeat(bool isSlow) override;
    void SubtitlesChanged() override;
    void UpdateSubtitleLabels();

    TPlayer& player;
    bool showsLine = false; // in the labels
    int band = 0;           // as the layout was last told
};
