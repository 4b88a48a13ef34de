#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow skin[] = {
    Check("ColorThemeMode", "컬러 테마가 색상과 채도를 바꿈 (YUV)").Then(Recolor),
    Choice("ControlMenuType", "컨트롤",
        "스킨 컨트롤|영상을 볼 때 스킨 컨트롤 감추기|화면 위 컨트롤만|스킨 컨트롤과 화면 위 컨트롤")
        .Then(Rearrange),
    Slider("CtrlMenuAlpha", "화면 위 컨트롤의 불투명도", 4, 255).In("%", 2.55).If("ControlMenuType", 2, 3),
    Check("UseIdleOSC", "재생하지 않을 때도 화면 위 컨트롤을 표시").If("ControlMenuType", 2, 3),
    Number("BorderWidth", "테두리", 0, 20).In("px").Then(Rearrange).If("ControlMenuType", 2),
    Check("UseOnlyBaseSkin", "영상과 음악에 같은 모양을 사용").Then(Redress),
    Check("UseOnlyVideoSkin", "항상 기본 모양으로 시작"),
    Check("RestoreAudioPos", "음악을 들을 때의 창 위치를 따로 기억"),
    Check("NoDisplaySkinTooltip", "단추의 도움말을 표시하지 않음").Then(Redress),
};

} // namespace Rows
