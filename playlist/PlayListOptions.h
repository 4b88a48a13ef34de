// How the playlist looks and is kept.
#pragma once

#include "core/settings/Option.h"

struct TPlayListOptions : TOptionGroup {
    TOption<bool> DisplayPlayListIndex { *this, "DisplayPlayListIndex", true };
    TOption<bool> DisplayPlayListTime { *this, "DisplayPlayListTime", true };
    TOption<bool> DisplayPlayListFile { *this, "DisplayPlayListFile", false };
    TOption<QString> PlayListFontName { *this, "PlayListFontName", "Tahoma" };
    TOption<int> PlayListFontSize { *this, "PlayListFontSize", 9 };
    TOption<int> PLAlphaValue { *this, "PLAlphaValue", 255, 20, 255 }; // how solid its window is

    TOption<bool> PlayListAddLast { *this, "PlayListAddLast", false };
    TOption<bool> AutoPlayDeleteFile { *this, "AutoPlayDeleteFile",
        false }; // the next entry plays when a file is deleted
    TOption<bool> DeleteWithSubtitle { *this, "DeleteWithSubtitle", false };
    TOption<bool> DeleteRecycleBin { *this, "DeleteRecycleBin", false };
    TOption<bool> EmptyPlayList { *this, "EmptyPlayList", false }; // at every start
};
