#pragma once

#include "core/settings/Option.h"

struct TSubtitleFileOptions : TOptionGroup {
    TOption<bool> CaptionCheckFolder { *this, "CaptionCheckFolder", false }; // the listed folders go before the film's
    TOption<QString> InitCaptionFolder { *this, "InitCaptionFolder", {} };   // where the open dialog begins
    TOption<bool> AutoLoadingCaption { *this, "AutoLoadingCaption", false };
    TOption<int> OnlineCaptionSearchMode { *this, "OnlineCaptionSearchMode", 0 };
    TOption<bool> OnlineCaptionAutoSave { *this, "OnlineCaptionAutoSave", false };

    // Steps by which subtitles are moved in time, in ms.
    TOption<int> CaptionSyncFirst { *this, "CaptionSyncFirst", 500 };
    TOption<int> CaptionSyncSecond { *this, "CaptionSyncSecond", 5000 };
};
