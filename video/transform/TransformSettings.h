// The settings of the transform as they stood at one moment, so that no picture is made with half of a change.
#pragma once

#include "video/transform/FilterPasses.h"
#include "video/transform/Geometry.h"
#include "video/transform/Resizer.h"

struct TTransformFlags;
struct TTransformOptions;
struct TVideoFilterSettings;

struct TTransformSettings {
    TTransformSettings() = default;
    TTransformSettings(const TTransformOptions& options, const TVideoFilterSettings& filters,
        const TTransformFlags& flags, bool hasCaptions, const TPicturePlugIns::TChoice& plugIns, bool leavesRowsAlone);

    TGeometrySettings Geometry;
    TResizeMethod Resize;
    int ResizeInterlace = 0;
    int RowAlignment = 64;

    static constexpr int plainBrightness = 64;
    int BrightnessAmp = plainBrightness;
    TFilterChoice Filters;

    bool REC709 = false;
    bool ScreenReverse = false;
    bool GeFYV12Fix = false;
    bool HQYV12RGB = true;
    int CtrlMenuAlpha = 200;
};
