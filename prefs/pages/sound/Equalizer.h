#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow equalizer[] = {
    Needs(SoundEffects),
    Choice("EqulizerMode", "이퀄라이저", "주파수 변환 (FFT)|재귀 필터 (IIR)|파라메트릭").SwitchedBy("UseEqulizer"),
};

} // namespace Rows
