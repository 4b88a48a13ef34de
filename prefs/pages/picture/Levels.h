#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow levels[] = {
    Needs(PictureEffects),
    Check("LevelControl", "검정과 흰색의 레벨을 조절"),
    Check("AutoInLevel", "영상에서 입력 레벨을 측정").If("LevelControl"),
    Slider("LevelInMin", "입력 검정", 0, 255).If("LevelControl").Unless("AutoInLevel").Clamped(),
    Slider("LevelInMax", "입력 흰색", 0, 255).If("LevelControl").Unless("AutoInLevel").Clamped(),
    Slider("LevelOutMin", "출력 검정", 0, 255).If("LevelControl").Clamped(),
    Slider("LevelOutMax", "출력 흰색", 0, 255).If("LevelControl").Clamped(),
    Slider("LevelGamma", "감마", 1, 400).In("", 100, 2).If("LevelControl"),
    Choice("LevelMode", "감마 곡선", "전체, 범위 안에서|전체|어두운 부분|가장 어두운 부분|어두운 부분과 중간")
        .If("LevelControl"),
    Check("OnlyLuma", "색은 그대로 둠").If("LevelControl"),
    Check("FullLuma", "16에서 235가 아닌 전체 범위를 사용").If("LevelControl"),
};

} // namespace Rows
