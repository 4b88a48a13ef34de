#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow hotKey[] = {
    Check("UseGlobalHotkey", "다른 프로그램을 쓰는 동안에도 아래의 키를 받음").Then(TellParts),
    Note("WaylandNote", "Wayland에서는 X11 프로그램이 앞에 있을 때에만 받습니다.").OnlyWhere(IsWayland),
};

} // namespace Rows
