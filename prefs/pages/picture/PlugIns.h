#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow picturePlugIns[] = {
    Needs(PictureWork),
    Check("UseVideoPlugIn", "비디오 플러그인 사용"),
    Folder("VideoPluginFolder", "폴더"),
};

inline constexpr TPageRow outsideFilters[] = {
    Needs(PictureEffects),
    Check("UseDScalerFilter", "외부 영상 필터 사용"),
    Folder("DScalerFilterPath", "폴더"),
};

} // namespace Rows
