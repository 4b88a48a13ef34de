#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow room[] = {
    Needs(SoundEffects),
    Check("AudioFreeverbUse", "방의 잔향을 더함"),
    Slider("AudioFreeverbRoomSize", "방의 크기", 0, 1000).In("%", 10).If("AudioFreeverbUse").Clamped(),
    Slider("AudioFreeverbDamping", "벽의 흡음", 0, 1000).In("%", 10).If("AudioFreeverbUse").Clamped(),
    Slider("AudioFreeverbWetLevel", "잔향", 0, 1000).In("%", 10).If("AudioFreeverbUse").Clamped(),
    Slider("AudioFreeverbDryLevel", "원래 소리", 0, 1000).In("%", 10).If("AudioFreeverbUse").Clamped(),
    Slider("AudioFreeverbWidth", "폭", 0, 1000).In("%", 10).If("AudioFreeverbUse").Clamped(),
    Choice("AudioFreeverbMode", "잔향은", "사라짐|1000=계속 울림").If("AudioFreeverbUse"),
    Check("AudioXtalUse", "소리를 더 맑게 (크리스탈)"),
    Slider("AudioXtalbext_level", "대역 확장", 0, 100).In("%").If("AudioXtalUse").Clamped(),
    Slider("AudioXtalharmonics_level", "배음", 0, 100).In("%").If("AudioXtalUse").Clamped(),
    Slider("AudioXtalfilter_level", "필터", 1, 3).If("AudioXtalUse"),
    Slider("AudioXtalecho_level", "메아리", 0, 100).In("%").If("AudioXtalUse").Clamped(),
    Slider("AudioXtalfeedback_level", "되먹임", 0, 100).In("%").If("AudioXtalUse").Clamped(),
    Slider("AudioXtalstereo_level", "스테레오", 0, 100).In("%").If("AudioXtalUse").Clamped(),
};

} // namespace Rows
