#pragma once

#include "core/settings/Unlisted.h"

struct TRendererOptions : TOptionGroup {
    TOption<int> VideoRenderDevice { *this, "VideoRenderDevice", 3, 0, 18 };
    TOption<bool> FastestMode { *this, "FastestMode", false }; // no transforms at all

    // Whether the video transform is used: always, unless one of the rules below applies, or never.
    enum TTransformUse { Always, ByRules, Never };
    TOption<TTransformUse> VideoTransType { *this, "VideoTransType", Always };
    TRemembered<TTransformUse> OldVideoTransType { *this, "OldVideoTransType", Always }; // before the fast mode
    TOption<bool> UseVideoNotUseFCC { *this, "UseVideoNotUseFCC", true };
    TOption<QString> VideoNotUseFCC { *this, "VideoNotUseFCC", "MPG1 MPG2 WMV2 WMV3 H264 AVC1" };
    TOption<bool> UseVideoNotUseExt { *this, "UseVideoNotUseExt", false };
    TOption<QString> VideoNotUseExt { *this, "VideoNotUseExt", {} };
    TOption<bool> UseVideoNotUseFSP { *this, "UseVideoNotUseFSP", false };
    TOption<QString> VideoNotUseFSP { *this, "VideoNotUseFSP", "40" }; // pictures a second
    TOption<bool> UseVideoNotUseRes { *this, "UseVideoNotUseRes", false };
    TOption<int> VideoNotUseWidth { *this, "VideoNotUseWidth", 800 };
    TOption<int> VideoNotUseHeight { *this, "VideoNotUseHeight", 600 };
    TOption<int> VideoNotUseOp { *this, "VideoNotUseOp", 0, 0, 1 };        // 0: either of them, 1: both
    TOption<bool> UseVideoNotUseCap { *this, "UseVideoNotUseCap", false }; // unless there are subtitles

    TOption<bool> AudioUseSRAudioOnly { *this, "AudioUseSRAudioOnly", true }; // films don't cross-fade
    enum TAudioTransform {
        Copying,
        InPlace,
        None
    }; // how sound passes the audio transform; whatever is more: not at all
    TOption<int> AudioTransType { *this, "AudioTransType", Copying };
};
