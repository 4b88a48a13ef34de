#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow soundFormat[] = {
    Needs(SoundConversion),
    Choice("AFOutputBits", "샘플", "파일과 같이|16비트|24비트|32비트|32비트 실수"),
    Choice("AFResampleRate", "샘플링 주파수",
        "파일과 같이|44100 Hz|48000 Hz|96000 Hz|22050 Hz|24000 Hz|11025 Hz|12000 Hz|8000 Hz"),
    Choice("AFResampleMode", "변환 방법",
        "내장|FFmpeg, 빠르게|FFmpeg, 보통|FFmpeg, 고품질|Sinc, 고품질|Sinc, 보통|Sinc, 빠르게|샘플을 반복|직선 보간")
        .If("AFResampleRate"),
    Number("AFResampleIfVal", "이보다 낮은 주파수만", 1000, 384000)
        .In("Hz")
        .SwitchedBy("AFResampleIf")
        .If("AFResampleRate"),
};

} // namespace Rows
