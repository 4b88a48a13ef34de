// How pictures are decoded.
#pragma once

#include "core/settings/Unlisted.h"

// Each option is built with its group, a text name and a default. The text stands apart from the
// member's name, so renaming a member leaves it as it was.
struct TDecoderOptions : TOptionGroup {
    TOption<int> LavIDCT { *this, "lavIDCT", 0 };
    TOption<int> LavErrorResil { *this, "lavErrorResil", 1 };
    TOption<int> LavErrorConceal { *this, "lavErrorConceal", 3 };
    TOption<int> Lm2Deinterlace { *this, "lm2Deinterlace", 0 };

    // Speed before exactness.
    TOption<bool> LaFastH264Dec { *this, "laFastH264Dec", false };
    // Off like the one above: exactness is kept unless speed is asked for.
    TOption<bool> LaFsstMPEG2 { *this, "laFsstMPEG2", false };

    // Faults of encoders that are worked around.
    TOption<bool> LavBugAutoSelect { *this, "lavBugAutoSelect", true };
    // From here on each workaround is off until it is switched on; of this set only the automatic
    // choice above starts as on.
    TOption<bool> LavBugXvidDivxChroma { *this, "lavBugXvidDivxChroma", false };
    TWithoutEffect<bool> LavBugOldMSMpeg4 { *this, "lavBugOldMSMpeg4", false }; // the library finds them by itself
    TOption<bool> LavBugStandardChroma { *this, "lavBugStandardChroma", false };
    TOption<bool> LavBugXvidInterlace { *this, "lavBugXvidInterlace", false };
    TOption<bool> LavBugDivX52Chroma { *this, "lavBugDivX52Chroma", false };
    TOption<bool> LavBugUMP4 { *this, "lavBugUMP4", false };
    TOption<bool> LavBugDBlockSize { *this, "lavBugDBlockSize", false };
    TOption<bool> LavBugPadding { *this, "lavBugPadding", false };
    TOption<bool> LavBugEdge { *this, "lavBugEdge", false };
};
