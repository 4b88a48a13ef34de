#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow deinterlace[] = {
    Needs(PictureEffects),
    Choice("DeInterlace", "방법", "사용 안 함|선형 보간|선형 혼합|3차 보간|3차 혼합|중간값|수직 필터|움직임 보상"),
    Slider("TomsMoSearchF", "움직임 탐색", 0, 30).If("DeInterlace", 7).Clamped(),
    Check("TomsMoVertF", "세로로 부드럽게").If("DeInterlace", 7),
};

} // namespace Rows
