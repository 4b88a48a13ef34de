#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow window[] = {
    Heading("WhenAFilmHeading", "영상을 열 때"),
    Choice("PlayScreenSize", "창의 크기",
        "0.5배 크기|저장된 크기|원래 크기|아래의 크기|현재 크기|1.5배 크기|2배 크기|전체 화면|전체 화면 (늘임)|"
        "전체 화면 (자름)|최대화"),
    Number("SetScreenWidth", "너비", 16, 8192).In("px").If("PlayScreenSize", 3),
    Number("SetScreenHeight", "높이", 16, 8192).In("px").If("PlayScreenSize", 3),
    Check("StartCenterSize", "창을 화면 가운데로 옮김"),
    Check("StartDesktopMode", "바탕 화면의 배경으로 재생"),
    Check("RestoreNormal", "재생이 끝나면 창을 원래대로 되돌림"),
    Heading("AmongOtherWindowsHeading", "다른 창들 사이에서"),
    Choice("TopMost", "영상을 항상 위에", "항상|재생하는 동안|하지 않음").Else(2),
    Choice("TopMostAudio", "음악을 항상 위에", "항상|재생하는 동안|하지 않음").Else(2),
    Check("UseStickyWindow", "화면과 창의 가장자리에 달라붙음"),
    Slider("MWAlphaValue", "불투명도", 20, 255).In("%", 2.55),
    Slider("CBAlphaValue", "컨트롤 박스의 불투명도", 20, 255).In("%", 2.55),
    Check("MinToTray", "알림 영역으로 최소화").Then(TellParts),
    Check("ForceUseTrayIcon", "알림 영역에 항상 아이콘을 표시").Then(TellParts),
    Check("RestoreTrayVideo", "영상을 열면 최소화된 창을 다시 표시"),
};

} // namespace Rows
