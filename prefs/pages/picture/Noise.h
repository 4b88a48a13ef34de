#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow noise[] = {
    Needs(PictureEffects),
    Slider("BlurStrength", "흐리게", 0, 255).SwitchedBy("Soften").Clamped(),
    Slider("DenoiseVal", "시간축 잡음 제거", 0, 255).SwitchedBy("Denoise"),
    Heading("3dNoiseReductionHeading", "3D 잡음 제거"),
    Check("Denoise3DUse", "이웃 화소와 이전 영상으로 잡음을 줄임"),
    Slider("Denoise3DLum", "밝기", 0, 1000).In("", 100, 2).If("Denoise3DUse"),
    Slider("Denoise3DCrom", "색", 0, 1000).In("", 100, 2).If("Denoise3DUse"),
    Slider("Denoise3DTime", "시간", 0, 1000).In("", 100, 2).If("Denoise3DUse"),
    Check("Denoise3DHQ", "더 정확하고 느리게").If("Denoise3DUse"),
    Heading("GrainHeading", "입자"),
    Slider("NoiseValue", "입자를 더함", 0, 100).SwitchedBy("AddNoise").Clamped(),
    Check("NoisePattern", "무늬가 있는 입자").If("AddNoise"),
    Check("ColorNoise", "색에도").If("AddNoise"),
};

} // namespace Rows
