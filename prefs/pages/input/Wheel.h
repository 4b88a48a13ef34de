#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow wheel[] = {
    Choice("UserDefineMouseKey7", "휠만", WheelActions),
    Choice("UserDefineMouseKey8", "Alt와 함께", WheelActions),
    Choice("UserDefineMouseKey9", "Ctrl과 함께", WheelActions),
    Choice("UserDefineMouseKey10", "Shift와 함께", WheelActions),
    Choice("UserDefineMouseKey11", "Ctrl+Alt와 함께", WheelActions),
    Choice("UserDefineMouseKey12", "Shift+Alt와 함께", WheelActions),
    Choice("UserDefineMouseKey13", "Ctrl+Shift와 함께", WheelActions),
    Heading("TurnTheOtherHeading", "방향을 반대로").InColumns(3),
    Check("InverseWheel1", "휠만"),
    Check("InverseWheel2", "Alt와 함께"),
    Check("InverseWheel3", "Ctrl과 함께"),
    Check("InverseWheel4", "Shift와 함께"),
    Check("InverseWheel5", "Ctrl+Alt와 함께"),
    Check("InverseWheel6", "Shift+Alt와 함께"),
    Check("InverseWheel7", "Ctrl+Shift와 함께"),
};

} // namespace Rows
