#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow paint[] = {
    Color("CaptionPrimColor", "글자"),
    Slider("CaptionPrimTrans", "투명도", 0, 255).In("%", 2.55).If("CaptionRenderMode", 1),
    Color("CaptionOutlineColor", "외곽선").SwitchedBy("CaptionOutline"),
    Slider("CaptionOutlineDepth", "두께", 0, 100).If("CaptionOutline").If("CaptionRenderMode", 1),
    Slider("CaptionOutlineTrans", "투명도", 0, 255).In("%", 2.55).If("CaptionOutline").If("CaptionRenderMode", 1),
    Check("CaptionBoldOutline", "거친 글자에서: 더 두껍게").If("CaptionOutline").If("CaptionRenderMode", 0),
    Check("CaptionAdvOutline", "거친 글자에서: 글자와 함께 커짐").If("CaptionOutline").If("CaptionRenderMode", 0),
    Color("CaptionShadowColor", "그림자").SwitchedBy("CaptionShadow"),
    Slider("CaptionShadowDepth", "거리", -100, 100).If("CaptionShadow"),
    Slider("CaptionShadowTrans", "투명도", 0, 255).In("%", 2.55).If("CaptionShadow").If("CaptionRenderMode", 1),
    Color("CaptionBakColor", "바탕").SwitchedBy("CaptionBkgnd").If("CaptionRenderMode", 1),
    Slider("CaptionBakTrans", "투명도", 0, 255).In("%", 2.55).If("CaptionBkgnd").If("CaptionRenderMode", 1),
};

} // namespace Rows
