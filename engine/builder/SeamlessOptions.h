// When numbered parts play as one film.
#pragma once

#include "core/settings/Option.h"

struct TSeamlessOptions : TOptionGroup {
    enum TCondition { Ask, Always, WhenFew, Never };
    TOption<int> SeamlessCondition { *this, "SeamlessCondition", Never };
    TOption<int> SeamlessNum { *this, "SeamlessNum", 5 }; // the most parts, and what counts as few
    TOption<bool> SeamlessUseSameFile { *this, "SeamlessUseSameFile",
        true }; // off: the entries that follow in the list

    TOption<bool> SeamlessAVI { *this, "SeamlessAVI", true };
    TOption<bool> SeamlessMKV { *this, "SeamlessMKV", true };
    TOption<bool> SeamlessASF { *this, "SeamlessASF", true };
    TOption<bool> SeamlessMPEGTS { *this, "SeamlessMPEGTS", true };
    TOption<bool> SeamlessMPEGPS { *this, "SeamlessMPEGPS", true };
    TOption<bool> SeamlessReal { *this, "SeamlessReal", true };
    TOption<bool> SeamlessOGM { *this, "SeamlessOGM", true };
    TOption<bool> SeamlessMP4 { *this, "SeamlessMP4", true };

    // Parts whose formats differ.
    TOption<bool> SeamlessForceTry { *this, "SeamlessForceTry", false };
    TOption<bool> SeamlessForceIntVCodec { *this, "SeamlessForceIntVCodec", true };
    TOption<bool> SeamlessForceIntACodec { *this, "SeamlessForceIntACodec", true };

    TOption<bool> SeamlessReadOneCaption { *this, "SeamlessReadOneCaption", true }; // off: each part has its own file
};
