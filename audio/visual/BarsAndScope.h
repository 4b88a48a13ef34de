// The player's own effect: bars with falling peaks, the wave, or both, over a trail that fades.
#pragma once

#include "audio/visual/WMPEffects.h"
#include "filterbase/pictures/Pixels.h"

// Three pictures of one size. `alpha` thirty-seconds are of the second one.
void AlphaBlendDIB(const TPixels& first, const TPixels& other, TPixels& target, int alpha);

class TBarsAndScope : public IWMPEffects {
public:
    TBarsAndScope(int width, int height); // it draws in this size, and stretches

    enum TPreset { Bars, Scope, BarsAndScope, PresetCount };

    Result Render(const TimedLevel& levels, TPixels& target, const QRect& place) override;
    Result MediaInfo(int channels, int sampleRate, const QString& title) override;
    Result GetCapabilities(uint32_t& capabilities) override;
    Result GetTitle(QString& title) override;
    Result GetPresetTitle(int index, QString& title) override;
    Result GetPresetCount(int& count) override;
    Result SetCurrentPreset(int index) override;
    Result GetCurrentPreset(int& index) override;

private:
    static constexpr int barCount = 44;
    struct TBar {
        float Peak = 0, Speed = 0; // pixels, and pixels for each picture
        int Hold = 0;              // pictures since the peak was raised
        int Shown = 0;

        void Follow(int level);
    };

    void DrawBars(const TimedLevel& levels);
    void DrawScope(const TimedLevel& levels);

    TPixels canvas;       // keeps the last picture, which becomes the trail
    TPixels barPicture;   // bars and peaks are cut from it
    TPixels scopePicture; // the trail fades to it
    std::array<TBar, barCount> bars;
    int preset = Bars;
};
