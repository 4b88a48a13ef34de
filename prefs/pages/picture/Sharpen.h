#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow sharpen[] = {
    Needs(PictureEffects),
    Choice("SharpenMode", "방법", "사용 안 함|최소-최대|언샵 마스크|가장자리만|적응형"),
    Slider("XSharpenStrength", "최소-최대: 강도", 0, 127).If("SharpenMode", 1).Clamped(),
    Slider("XSharpenThreshold", "최소-최대: 한계", 0, 255).If("SharpenMode", 1).Clamped(),
    Slider("USharpenStrength", "언샵 마스크: 강도", 0, 250).If("SharpenMode", 2),
    Slider("MSharpenStrength", "가장자리: 강도", 0, 127).If("SharpenMode", 3).Clamped(),
    Slider("MSharpenThreshold", "가장자리: 민감도", 0, 255).If("SharpenMode", 3).Clamped(),
    Check("MsharpenHQ", "가장자리를 더 꼼꼼히 찾음").If("SharpenMode", 3),
    Check("MsharpenMask", "찾은 가장자리만 표시").If("SharpenMode", 3),
    Slider("ASharpenStrength", "적응형: 강도", 0, 1600).In("", 100, 2).If("SharpenMode", 4),
    Slider("ASharpenThreshold", "적응형: 한계", 0, 3200).In("", 100, 2).If("SharpenMode", 4),
    Slider("ASharpenBlockFilter", "적응형: 블록 경계 완화", 0, 400).In("", 100, 2).If("SharpenMode", 4),
    Check("AsharpenHQ", "더 정확하고 느리게").If("SharpenMode", 4),
};

} // namespace Rows
