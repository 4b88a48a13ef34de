#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow warp[] = {
    Needs(PictureEffects),
    Choice("WarSharpenMode", "가장자리를 조임", "단순하게|적응형").SwitchedBy("UseWarSharpen"),
    Heading("SimplyHeading", "단순하게"),
    Slider("WarpsharpDepth", "깊이", 0, 255).If("UseWarSharpen").If("WarSharpenMode", 0),
    Slider("WarpsharpThreshold", "한계", 0, 255).If("UseWarSharpen").If("WarSharpenMode", 0).Clamped(),
    Heading("AdaptivelyHeading", "적응형"),
    Slider("AWarpsharpDepth", "깊이", 0, 6400).In("", 100, 1).If("UseWarSharpen").If("WarSharpenMode", 1),
    Slider("AWarpsharpThresh", "한계", 0, 100).In("%").If("UseWarSharpen").If("WarSharpenMode", 1).Clamped(),
    Slider("AWarpsharpBlur", "흐림", 0, 4).In("×").If("UseWarSharpen").If("WarSharpenMode", 1).Clamped(),
    Choice("AwarpsharpBM", "흐림의 종류", "1=세 번씩|한 번씩").If("UseWarSharpen").If("WarSharpenMode", 1).Else(1),
    Choice("AwarpsharpCM", "색", "그대로 둠|밝기를 따라감|따로 처리").If("UseWarSharpen").If("WarSharpenMode", 1),
};

} // namespace Rows
