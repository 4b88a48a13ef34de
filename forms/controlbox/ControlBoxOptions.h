#pragma once

#include "core/settings/Option.h"

struct TControlBoxOptions : TOptionGroup {
    TOption<int> CBAlphaValue { *this, "CBAlphaValue", 255, 20, 255 }; // how solid its window is
};
