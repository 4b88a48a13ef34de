#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow soundPlugIns[] = {
    Needs(SoundEffects),
    Check("UseAudioPlugIn", "오디오 플러그인 사용"),
    Check("UseOnly16BPS", "16비트 소리만 넘김").If("UseAudioPlugIn"),
    Check("UseOnlt2CH", "두 채널까지의 소리만 넘김").If("UseAudioPlugIn"),
    Folder("AudioPluginFolder", "폴더"),
};

} // namespace Rows
