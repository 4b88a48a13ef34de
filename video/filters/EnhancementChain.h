// Every picture filter that is switched on, in one fixed order.
#pragma once

#include "filterbase/PostProcessor.h"
#include "video/filters/Denoise3D.h"
#include "video/filters/EnhanceVideoFilter.h"
#include "video/filters/ImgFilterWarpsharp.h"
#include "video/filters/Levels.h"
#include "video/filters/PictureFilters.h"

struct TVideoFilterSettings;

class TEnhancementChain {
public:
    static bool HasWork(const TVideoFilterSettings& settings);

    // `work` is as large as `frame`, and they exchange planes.
    void RunEnhancementChain(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings);
    void Forget(); // the pictures so far

private:
    struct TTurn;
    struct TStep;
    static const TStep steps[];

    TLevelCurve levelCurve;
    TAutoLevel autoLevel;
    TMotionBlur motionBlur;
    TEnhanceVideoFilter enhancer;
    TimgFilterWarpsharp warp;
    TDenoise3D denoiser;
    TLibraryFilter grain { "noise" };
};
