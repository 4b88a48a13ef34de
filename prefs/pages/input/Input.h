#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow input[] = {
    Check("AdvancedMenu", "메뉴의 모든 항목을 표시"),
    Check("UseMultimediaKeyBoard", "키보드의 멀티미디어 키를 사용"),
    Check("UseMultimediaKeyVolume", "음량 키가 이 프로그램의 음량을 바꿈").If("UseMultimediaKeyBoard"),
    Check("ShowMsnNowPlaying", "재생 중인 제목을 데스크톱에 알림"),
    Heading("ButtonsAndSpecialHeading", "단추와 특별한 키"),
    Choice("UserDefineMouseKey3", "클릭", ButtonActions),
    Choice("UserDefineMouseKey4", "두 번 클릭", ButtonActions),
    Choice("UserDefineMouseKey5", "가운데 단추", ButtonActions),
    Choice("UserDefineMouseKey14", "뒤로 단추", ButtonActions),
    Choice("UserDefineMouseKey15", "앞으로 단추", ButtonActions),
    Choice("UserDefineMouseKey1", "Enter 키", ButtonActions),
    Choice("UserDefineMouseKey2", "Esc 키", ButtonActions),
};

} // namespace Rows
