#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow speakers[] = {
    Needs(SoundConversion),
    Choice("AFOutputMode", "스피커",
        "파일과 같이|모노|스테레오|앞 3|앞 2, 뒤 1|앞 3, 뒤 1|앞 2, 뒤 2|앞 3, 뒤 2|모노와 우퍼|"
        "스테레오와 우퍼|앞 3과 우퍼|앞 2, 뒤 1과 우퍼|앞 3, 뒤 1과 우퍼|앞 2, 뒤 2와 우퍼|5.1|"
        "스테레오, 서라운드 매트릭스|스테레오, 서라운드 매트릭스 II|스테레오를 5채널로|스테레오를 6채널로|"
        "헤드폰 1|헤드폰 2"),
    Slider("AudioDolbyDecVal", "뒤 스피커의 지연", 0, 200).In("ms").If("AFOutputMode", 17, 18),
    Slider("AudioHeadphoneDim", "헤드폰의 공간", 1, 100).If("AFOutputMode", 19),
    Needs(SoundEffects),
    Check("AudioUsingSepaAmp", "스피커마다 음량을 따로 조절"),
    Slider("AudioAmpSepa0", "앞 왼쪽", 0, 3000).In("%", 10).If("AudioUsingSepaAmp"),
    Slider("AudioAmpSepa1", "앞 오른쪽", 0, 3000).In("%", 10).If("AudioUsingSepaAmp"),
    Slider("AudioAmpSepa2", "가운데", 0, 3000).In("%", 10).If("AudioUsingSepaAmp"),
    Slider("AudioAmpSepa3", "우퍼", 0, 3000).In("%", 10).If("AudioUsingSepaAmp"),
    Slider("AudioAmpSepa4", "뒤 왼쪽", 0, 3000).In("%", 10).If("AudioUsingSepaAmp"),
    Slider("AudioAmpSepa5", "뒤 오른쪽", 0, 3000).In("%", 10).If("AudioUsingSepaAmp"),
};

} // namespace Rows
