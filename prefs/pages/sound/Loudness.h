#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow loudness[] = {
    Needs(SoundEffects),
    Slider("AudioAmp", "증폭", 0, 5000).In("%", 10),
    Slider("AudioAC3DTSAmp", "AC-3와 DTS를 더 크게", 0, 300).In("dB", 10, 1).SwitchedBy("AudioUseAC3DTSAmp"),
    Heading("AutomaticGainHeading", "자동 음량"),
    Choice("AudioAutoGainType", "음량을 고르게", "최대값으로|평균으로|지난 소리의 평균으로")
        .SwitchedBy("AudioUseAutoGain_2"),
    Slider("AudioAutoGain", "목표", 1, 100).In("%").If("AudioUseAutoGain_2").If("AudioAutoGainType", 0),
    Slider("AudioAGSmooth", "느리게", 1, 15).If("AudioUseAutoGain_2").If("AudioAutoGainType", 0),
    Check("AudioAGUseBoost", "작은 소리를 키움").If("AudioUseAutoGain_2").If("AudioAutoGainType", 0),
    Check("AudioAGUseHQMix", "더 정확하게 계산").If("AudioUseAutoGain_2").If("AudioAutoGainType", 0),
    Heading("CompressorHeading", "컴프레서"),
    Slider("AudioDynThreshold2", "이보다 큰 소리를 줄임", -6000, 0).In("dB", 100).SwitchedBy("AudioUseDynCompress"),
    Slider("AudioDynRatio2", "비율", 10, 200).In(":1", 10, 1).If("AudioUseDynCompress"),
    Slider("AudioDynAttack2", "시작 시간", 1, 1000).In("ms").If("AudioUseDynCompress"),
    Slider("AudioDynDecay2", "복귀 시간", 1, 5000).In("ms").If("AudioUseDynCompress"),
    Slider("AudioDynGain2", "그 뒤의 증폭", 0, 300).In("dB", 10, 1).If("AudioUseDynCompress"),
};

} // namespace Rows
