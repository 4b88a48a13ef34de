#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow fineDeblockers[] = {
    Needs(PostProcessing),
    Note("FineNote", "빠른 컴퓨터가 필요합니다."),
    Slider("FastSPPQuality", "빠른 이동 DCT, 품질", 4, 5).SwitchedBy("FastSppDeblocker").Clamped(),
    Slider("FastSPPStrenth", "강도", -15, 32).If("FastSppDeblocker").Clamped(),
    Slider("FastSPPQuantization", "양자화 값", 0, 63).If("FastSppDeblocker").Clamped(),
    Check("SastSPPForceQuant", "영상의 값 대신 항상 이 값을 사용").If("FastSppDeblocker"),
    Slider("SPPQuality", "이동 DCT, 품질", 0, 6).SwitchedBy("SPPDeblocker").Clamped(),
    Slider("SPPQuantization", "양자화 값", 0, 63).If("SPPDeblocker").Clamped(),
    Check("SPPForceQuant", "영상의 값 대신 항상 이 값을 사용").If("SPPDeblocker"),
    Check("SPPSoftMode", "더 부드럽게").If("SPPDeblocker"),
    Slider("PP7Quantization", "7점 DCT, 양자화 값", 0, 63).SwitchedBy("PP7Deblocker").Clamped(),
    Check("PP7ForceQuant", "영상의 값 대신 항상 이 값을 사용").If("PP7Deblocker"),
    Check("PP7SoftMode", "더 부드럽게").If("PP7Deblocker"),
};

} // namespace Rows
