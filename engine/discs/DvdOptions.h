#pragma once

#include "core/settings/Option.h"
#include "core/settings/Unlisted.h"

struct TDvdOptions : TOptionGroup {
    using TOptionGroup::TOptionGroup;

    TOption<int> DVDUsingPath { *this, "DVDUsingPath", 0 }; // 1: a DVD that nobody names is that of the next
    TOption<QString> DVDPathName { *this, "DVDPathName", "" };
    TWithoutEffect<int> DVDNavigator { *this, "DVDNavigator", 0 }; // there is one

    enum TContinue { FromStart, AlwaysContinue, AskToContinue };
    TOption<int> DVDContinuePlay { *this, "DVDContinuePlay", AlwaysContinue };

    // Languages as other systems number them: 1042 is Korean. 0: the disc decides.
    TOption<int> DVDMenuLang { *this, "DVDMenuLang", 0 };
    TOption<int> DVDAudioLang { *this, "DVDAudioLang", 0 };
    TOption<int> DVDSubtitleLang { *this, "DVDSubtitleLang", 0 };

    TOption<bool> DVDNotuseVidTrans { *this, "DVDNotuseVidTrans", false };
    TOption<bool> DVDNotuseAudTrans { *this, "DVDNotuseAudTrans", false };
    TOption<bool> DVDShowCaption { *this, "DVDShowCaption", false }; // sub-pictures are shown from the start
};
