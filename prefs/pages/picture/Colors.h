#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow colors[] = {
    Check("KeepKeyColors", "키로 바꾼 색을 다음 파일에도 유지"),
    Needs(PictureWork),
    Slider("BrightnessAmp", "밝기 증폭", 0, 255).In("%", 0.64),
    Needs(PictureEffects),
    Check("PictureProperty", "색을 조절"),
    Slider("LumOffset", "밝기", -256, 256).If("PictureProperty"),
    Slider("LumGain", "명암", 0, 256).In("%", 1.28).If("PictureProperty").Clamped(),
    Slider("Saturation", "색감", 0, 128).In("%", 0.64).If("PictureProperty"),
    Slider("HUE", "색조", -180, 180).In("°").If("PictureProperty"),
    Slider("GammaCorrection", "감마", 1, 400).In("", 100, 2).If("PictureProperty"),
    Slider("GammaCorrectionR", "빨강 감마", 1, 400).In("", 100, 2).If("PictureProperty"),
    Slider("GammaCorrectionG", "초록 감마", 1, 400).In("", 100, 2).If("PictureProperty"),
    Slider("GammaCorrectionB", "파랑 감마", 1, 400).In("", 100, 2).If("PictureProperty"),
};

} // namespace Rows
