#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow speech[] = {
    Check("TTSUsingSubtitle", "자막을 읽어 줌"),
    Check("TTSUsingMessage", "메시지를 읽어 줌"),
    Check("TTSUsingTitle", "재생을 시작할 때 제목을 읽어 줌"),
    Heading("VoiceHeading", "목소리"),
    Choice("TTSVoiceIndex", "목소리", SpeechVoices),
    Slider("TTSVoiceRate", "속도", -10, 10).Clamped(),
    Slider("TTSVoiceVolume", "음량", 0, 100).In("%").Clamped(),
};

} // namespace Rows
