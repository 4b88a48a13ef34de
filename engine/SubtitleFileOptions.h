// engine/SubtitleFileOptions.h
#pragma once

#include "core/settings/Option.h"
#include "core/texts/MessageTable.h"

struct TSubtitleFileOptions : TOptionGroup {
    TOption<QString> CaptionDefLang2 { *this, "CaptionDefLang2", Texts::CaptionDefClassStr }; // classes, best first
    TOption<bool> AutoLoadingCaption { *this, "AutoLoadingCaption", false };
    TOption<int> OnlineCaptionSearchMode { *this, "OnlineCaptionSearchMode", 0 };
    TOption<bool> OnlineCaptionAutoSave { *this, "OnlineCaptionAutoSave", false };

    // Steps by which subtitles are moved in time, in ms.
    TOption<int> CaptionSyncFirst { *this, "CaptionSyncFirst", 500 };
    TOption<int> CaptionSyncSecond { *this, "CaptionSyncSecond", 5000 };
};
