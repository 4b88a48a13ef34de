#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow fullScreen[] = {
    Choice("FullScreenMonitor", "모니터", Monitors).Then(ForgetDisplayMode),
    Choice("FullScreenMode", "해상도", DisplayModes),
    Check("HideMouse", "움직이지 않는 마우스를 영상 위에서 감춤"),
    Check("PreventScrSave", "영상을 재생하는 동안 화면 보호기를 막음"),
};

} // namespace Rows
