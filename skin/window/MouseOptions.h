// What a person wants of the buttons and the wheel.
#pragma once

#include "core/settings/Unlisted.h"

struct TMouseOptions : TOptionGroup {
    // The numbers of TWindowMouse's actions; 0 is the usual one. 7 to 13 are the wheel, by the keys that are held.
    enum { EnterKey = 1, EscapeKey, LeftButton, DoubleClick, MiddleButton, BackButton = 14, ForwardButton };
    struct {
        TOptionList<int> Buttons;
        TWithoutEffect<int> Sixth;
        TOptionList<int> Others;
        TOption<int>& operator[](int number) { return number <= MiddleButton ? Buttons[number] : Others[number]; }
    } UserDefineMouseKey { { *this, "UserDefineMouseKey", 1, 5, 0 }, { *this, "UserDefineMouseKey6", 0 },
        { *this, "UserDefineMouseKey", 7, 15, 0 } };
    TOptionList<bool> InverseWheel { *this, "InverseWheel", 1, 7, false };
};
