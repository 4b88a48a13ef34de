#pragma once

#include "engine/Player.h"
#include "plugins/PlugIns.h"
#include "plugins/input/InputPlugIns.h"
#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow inputPlugIns[] = {
    Folder("WinampInPlugInPath", "폴더").Then([](TPlayer& player) { player.PlugIns->Input->Reload(); }),
    Text("WinampBaseString", "플러그인이 여는 확장자와 주소").WhenReopened(),
    Check("ShoucastToWinamp", "인터넷 방송도 플러그인으로 재생").WhenReopened(),
};

} // namespace Rows
