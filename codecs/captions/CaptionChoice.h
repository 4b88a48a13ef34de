// What becomes of closed captions.
#pragma once

#include "core/settings/Option.h"

struct TClosedCaptionOptions : TOptionGroup {
    enum TChoice { Hidden, AsSubtitles, OfDiscs }; // the last is switched while a disc plays
    TOption<int> CaptionCCToSub { *this, "CaptionCCToSub", Hidden };
};
