#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow television[] = {
    Check("WDMNotUseIntVCodec", "TV의 영상에 내장 디코더를 쓰지 않음").WhenReopened(),
    Check("WDMNotUseIntACodec", "TV의 소리에 내장 디코더를 쓰지 않음").WhenReopened(),
};

} // namespace Rows
