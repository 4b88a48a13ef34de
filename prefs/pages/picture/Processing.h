// prefs/pages/picture/Processing.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow processing[] = {
    Check("FastestMode", "초고속 모드: 영상과 소리를 처리하지 않음").Then(ChangeSpeedMode),
    Check("IgnoreVideoFilter", "모든 영상 효과를 무시"),
    Choice("VideoTransType", "영상 처리", "항상|아래의 영상은 제외|하지 않음").Unless("FastestMode").Then(Rewire),
    Heading("FilmsThatAreHeading", "처리하지 않을 영상"),
    Text("VideoNotUseFCC", "코덱").SwitchedBy("UseVideoNotUseFCC").If("VideoTransType", 1).Then(Rewire),
    Text("VideoNotUseExt", "확장자").SwitchedBy("UseVideoNotUseExt").If("VideoTransType", 1).Then(Rewire),
    Number("VideoNotUseFSP", "이보다 빠른 영상", 1, 240)
        .In("fps")
        .SwitchedBy("UseVideoNotUseFSP")
        .If("VideoTransType", 1)
        .Then(Rewire),
    Choice("VideoNotUseOp", "큰 영상", "어느 한쪽이 클 때|양쪽 모두 클 때")
        .SwitchedBy("UseVideoNotUseRes")
        .If("VideoTransType", 1)
        .Then(Rewire),
    Number("VideoNotUseWidth", "너비", 16, 16384).In("px").If("UseVideoNotUseRes").If("VideoTransType", 1).Then(Rewire),
    Number("VideoNotUseHeight", "높이", 16, 16384)
        .In("px")
        .If("UseVideoNotUseRes")
        .If("VideoTransType", 1)
        .Then(Rewire),
    Check("UseVideoNotUseCap", "자막이 없는 영상").If("VideoTransType", 1).Then(Rewire),
};

} // namespace Rows
