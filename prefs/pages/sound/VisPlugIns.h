#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow visPlugIns[] = {
    Folder("WinampVisPlugInPath", "폴더"),
    Slider("VisFPS", "초당 그림 수", 5, 100).Clamped(),
    Choice("ThreadPrioty", "우선순위", "가장 낮음|더 낮음|낮음|보통|높음|더 높음|가장 높음").Else(3),
};

} // namespace Rows
