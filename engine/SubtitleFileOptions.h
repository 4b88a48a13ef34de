// engine/SubtitleFileOptions.h
#pragma once

#include "core/MessageTable.h"
#include "core/Option.h"

struct TSubtitleFileOptions : TOptionGroup {
    TOption<QString> CaptionDefLang2 { *this, "CaptionDefLang2", Texts::CaptionDefClassStr }; // classes, best first
};
