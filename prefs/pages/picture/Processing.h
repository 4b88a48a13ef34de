#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow processing[] = {
    Check("FastestMode", "초고속 모드: 영상과 소리를 처리하지 않음").Then(ChangeSpeedMode),
    Check("IgnoreVideoFilter", "모든 영상 효과를 무시").Unless("FastestMode").If("VideoTransType", 0, 1),
    Choice("VideoTransType", "영상 처리", "항상|아래의 영상은 제외|하지 않음")
        .Unless("FastestMode")
        .Then(Rewire)
        .Else(2),
    Heading("FilmsThatAreHeading", "처리하지 않을 영상"),
    Text("VideoNotUseFCC", "코덱")
        .SwitchedBy("UseVideoNotUseFCC")
        .If("VideoTransType", 1)
        .Then(Rewire)
        .Unless("FastestMode"),
    Text("VideoNotUseExt", "확장자")
        .SwitchedBy("UseVideoNotUseExt")
        .If("VideoTransType", 1)
        .Then(Rewire)
        .Unless("FastestMode"),
    Number("VideoNotUseFSP", "이 속도 이상", 1, 240)
        .In("fps")
        .SwitchedBy("UseVideoNotUseFSP")
        .If("VideoTransType", 1)
        .Then(Rewire)
        .Unless("FastestMode"),
    Choice("VideoNotUseOp", "큰 영상", "어느 한쪽이 아래 크기 이상|양쪽 모두 아래 크기 이상")
        .SwitchedBy("UseVideoNotUseRes")
        .If("VideoTransType", 1)
        .Then(Rewire)
        .Unless("FastestMode"),
    Number("VideoNotUseWidth", "너비", 16, 16384)
        .In("px")
        .If("UseVideoNotUseRes")
        .If("VideoTransType", 1)
        .Then(Rewire)
        .Unless("FastestMode"),
    Number("VideoNotUseHeight", "높이", 16, 16384)
        .In("px")
        .If("UseVideoNotUseRes")
        .If("VideoTransType", 1)
        .Then(Rewire)
        .Unless("FastestMode"),
    Check("UseVideoNotUseCap", "자막이 없는 영상").If("VideoTransType", 1).Then(Rewire).Unless("FastestMode"),
};

} // namespace Rows
