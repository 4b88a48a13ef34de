#pragma once

#include "engine/Player.h"
#include "plugins/PlugIns.h"
#include "plugins/input/GeneralPlugIns.h"
#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow generalPlugIns[] = {
    Folder("WinampGPPlugInPath", "폴더").Then([](TPlayer& player) { player.PlugIns->General->Reload(); }),
};

} // namespace Rows
