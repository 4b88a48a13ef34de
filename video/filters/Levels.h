// The filters that go by how bright a picture is: the level curve, the automatic gain and the histogram.
#pragma once

#include "video/filters/PixelPlane.h"

#include <optional>

struct TLevels {
    int Mode = 0; // the curve's shape, 0 to 4
    int InMin = 0, InMax = 255, OutMin = 0, OutMax = 255;
    int Gamma = 100;       // in hundredths
    bool FullLuma = false; // from 0 to 255, not from 16 to 235

    bool operator==(const TLevels&) const = default;
};

class TLevelCurve {
public:
    TLevelCurve() { ResetLevelHistory(); }

    // `autoInLevel`: the input levels are the mean of those of the last pictures.
    void ApplyLevelCurve(TPlanarImage& picture, TLevels levels, bool onlyLuma, bool autoInLevel);
    void ResetLevelHistory();

private:
    void Measure(TPixelPlane plane, TLevels& levels);
    void MakeTables(TLevels levels);

    std::array<int, 32> blacks, whites;
    size_t oldest = 0;
    std::optional<TLevels> tablesOf;
    std::array<uint8_t, 256> luma {}, chroma {};
};

// Brightens a picture the more, the more of it is dark.
class TAutoLevel {
public:
    void AutoLevelLuma(TPlanarImage& picture);

private:
    int gain = 0;       // in 64ths
    int pictures = 100; // since it was measured
};

// Makes the darkest hundredth of all pictures so far black and the brightest white, at first only a little.
class TLevelStretch {
public:
    void StretchLuma(TPixelPlane luma, bool isFullRange);

private:
    std::vector<int64_t> counts; // of each brightness
};

void DrawLumaHistogram(TPlanarImage& picture); // into the lower left corner
