#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow postProcess[] = {
    Needs(PictureEffects),
    Choice("PostProcessMode", "블록 제거", "사용 안 함|단계로 선택|직접 선택").Else(2),
    Slider("PPPreset", "단계", 0, 6).If("PostProcessMode", 1),
    Slider("DeBlockStrenth_1", "강도", 0, 512).In("%", 2.56).If("PostProcessMode"),
    Heading("YourChoiceHeading", "직접 선택").InColumns(2),
    Check("LumHoriLock", "밝기의 가로 블록").If("PostProcessMode", 2),
    Check("ChromHoriLock", "색의 가로 블록").If("PostProcessMode", 2),
    Check("LumVertLock", "밝기의 세로 블록").If("PostProcessMode", 2),
    Check("ChromVertLock", "색의 세로 블록").If("PostProcessMode", 2),
    Check("LumDering", "밝기의 링잉").If("PostProcessMode", 2),
    Check("ChromDering", "색의 링잉").If("PostProcessMode", 2),
    Heading("AlongWithItHeading", "함께 적용").InColumns(2),
    Check("LumLevelFix", "밝기 레벨을 늘임").If("PostProcessMode").If("PostProcMPlayer"),
    Check("ChromLevelFix", "색 레벨을 늘임").If("PostProcessMode").If("PostProcMPlayer"),
    Check("FullYRange", "전체 밝기 범위까지").If("PostProcessMode").If("PostProcMPlayer"),
    Check("TempDeNoise", "시간축 잡음 제거").If("PostProcessMode").If("PostProcMPlayer"),
    Slider("MaxTmpNoise1", "약한 잡음 한계", 0, 10000).If("PostProcessMode").If("TempDeNoise").If("PostProcMPlayer"),
    Slider("MaxTmpNoise2", "중간 잡음 한계", 0, 10000).If("PostProcessMode").If("TempDeNoise").If("PostProcMPlayer"),
    Slider("MaxTmpNoise3", "강한 잡음 한계", 0, 10000).If("PostProcessMode").If("TempDeNoise").If("PostProcMPlayer"),
};

} // namespace Rows
