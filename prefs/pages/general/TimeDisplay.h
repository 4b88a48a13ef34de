#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow timeDisplay[] = {
    Heading("TheTimeOnHeading", "영상 위의 시간"),
    Choice("TimeDisplayCond", "표시", "하지 않음|Scroll Lock이 켜져 있을 때|항상").Else(2),
    Choice("TimeDisplay", "표시할 시간",
        "남은 시간|재생한 시간|재생한 시간과 전체 시간|없음|현재 시각, 재생한 시간과 전체 시간"),
    Check("DisplayPercent", "백분율도 표시"),
    Text("DisplayTimeFormat", "현재 시각 (예: hh:nn)").SwitchedBy("DisplayNowTime").If("TimeDisplayCond"),
    Font("TimeDisplayFont", "글꼴").If("TimeDisplayCond"),
    Color("TimeDisplayColor", "색").If("TimeDisplayCond"),
    Slider("TimeDisplayAutoSizeVal", "크기 (한 줄의 글자 수)", 10, 200).If("TimeDisplayCond"),
    Slider("TimeDisplayHMargin", "옆 여백", 0, 200).In("px").If("TimeDisplayCond"),
    Slider("TimeDisplayVMargin", "위 여백", 0, 200).In("px").If("TimeDisplayCond"),
    Heading("FactsOnTheHeading", "영상 위의 재생 정보"),
    Font("PlaybackInfoFont", "글꼴"),
    Slider("PlaybackInfoAutoSzVal", "크기 (한 줄의 글자 수)", 30, 200),
    Slider("PlaybackInfoAlpha", "불투명도", 0, 255).In("%", 2.55).Clamped(),
    Check("OverlayInfoMessage", "영상 안이 아니라 영상 위에 그림"),
};

} // namespace Rows
