#pragma once

#include "core/settings/Option.h"

// The cross-fading renderer's options, in milliseconds.
struct TFadingOptions : TOptionGroup {
    TOption<int> FadingSeek { *this, "FadingSeek", 500, 0, 10000 };
    TOption<int> FadingCross { *this, "FadingCross", 1000, 0, 10000 }; // two thirds of the other at most
};
