#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow tracks[] = {
    Heading("TheTrackThatHeading", "처음 재생할 트랙"),
    Text("AudioStreamLang", "언어 (예: KOR,ENG)").SwitchedBy("AudioStreamUsingLang").WhenReopened(),
    Number("AudioStreamIndex", "번호", 1, 99).SwitchedBy("AudioStreamUsingIndex").WhenReopened(),
    Choice("AudioStreamSelector", "트랙 전환", "0,1,3=소리를 복사하여|2=복사하지 않고|4=하지 않음")
        .WhenReopened()
        .Else(4),
    Heading("AtOtherSpeedsHeading", "다른 속도에서"),
    Needs(SoundEffects),
    Check("AudioUseDSPTempo", "속도를 바꿔도 음의 높이를 유지").Unless("FAudioUsePitch"),
    Check("AudioUseOldTempo", "더 단순한 방법으로").Unless("FAudioUsePitch").If("AudioUseDSPTempo"),
    Check("FAudioUsePitch", "속도 대신 음의 높이만 바꿈"),
    Needs(nullptr),
    Check("AudioPitchReset", "시작할 때마다 보통 속도로"),
};

} // namespace Rows
