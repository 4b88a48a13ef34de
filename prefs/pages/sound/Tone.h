#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow tone[] = {
    Needs(SoundEffects),
    Slider("AudioTrueBass", "저음 강화", 0, 1000).In("%", 4).SwitchedBy("AudioUseTrueBass"),
    Slider("AudioTrebleEnhance", "고음 강화", 0, 1000).In("%", 4).SwitchedBy("AudioUseTrebleEnhance"),
    Slider("Audio3DVolume", "스테레오 폭", 0, 10000).In("%", 15.26).SwitchedBy("Audio3DEffect"),
    Slider("AudioDeNoiseVal", "잡음 제거", 0, 40).SwitchedBy("AudioUseDeNoise").Clamped(),
    Check("AudioUseBandPass", "대역 통과 필터 (파일의 가장 높은 음이 100 %)"),
    Slider("AudioHighPassCutoff", "아래 끝", 1, 10000).In("%", 100, 1).If("AudioUseBandPass"),
    Slider("AudioLowPassCutoff", "위 끝", 1, 10000).In("%", 100, 1).If("AudioUseBandPass"),
    Heading("ChannelsHeading", "채널").InColumns(2),
    Needs(nullptr), // the renderer can do these
    Check("AudioRmLeft", "왼쪽 끄기"),
    Check("AudioRmRight", "오른쪽 끄기"),
    Needs(SoundEffects),
    Check("AudioSwapRL", "좌우 바꾸기"),
    Check("AudioMergeRL", "좌우 합치기"),
    Check("AudioRemoveVoice", "목소리 제거"),
    Check("AudioAmpVoice", "목소리 강조"),
    Check("AduioPhaseInvert", "위상 반전"),
};

} // namespace Rows
