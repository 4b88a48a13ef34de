#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow sound[] = {
    Choice("AudioOutDevice_1", "장치", SoundOutputs).Then(ChangeSoundDevice),
    Check("UseWaveOutSPDIF", "압축된 소리는 그것을 받는 다른 장치로 보냄").If("AudioOutDevice_1", 0).Then(Reopen),
    Choice("AltAudioOutDevice", "함께 쓸 장치", SecondOutputs).Then(ChangeSecondDevice),
    Check("UseSysVolume", "음량 조절이 시스템의 음량을 바꿈"),
    Slider("AudioBalance", "균형, 왼쪽에서 오른쪽으로", 0, 100).In("%").Then(ApplySound),
    Heading("ProcessingHeading", "소리 처리"),
    Check("IgnoreAudioFilter", "모든 소리 효과를 무시").Unless("FastestMode").If("AudioTransType", 0, 1),
    Choice("AudioTransType", "소리 처리", "효과와 출력 형식|효과만|하지 않음")
        .Then(Rewire)
        .Else(2)
        .Unless("FastestMode"),
    Heading("FadingHeading", "페이드"),
    Check("AudioUseSelfRender", "이동할 때와 곡 사이에서 소리를 부드럽게 이음").WhenReopened(),
    Check("AudioUseSRAudioOnly", "영상에서는 하지 않음").If("AudioUseSelfRender").WhenReopened(),
    Check("AudioUseFileExist", "인터넷 주소에서는 하지 않음").If("AudioUseSelfRender").WhenReopened(),
    Slider("FadingSeek", "시작, 일시 정지, 정지", 0, 10000).In("ms").If("AudioUseSelfRender").WhenReopened(),
    Slider("FadingCross", "이동할 때와 곡 사이", 0, 10000).In("ms").If("AudioUseSelfRender").WhenReopened(),
    Note("FadingNote", "두 번째 시간은 첫 번째의 3분의 2까지만 적용됩니다."),
};

} // namespace Rows
