#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow filters[] = {
    Check("UseSmartConnect", "선택한 렌더러를 다른 것보다 먼저 시도").WhenReopened(),
    Check("UseAdvFilterGraph", "필터가 스스로 연결할 때도 이 설정을 따름").WhenReopened(),
    Choice("UseCodecMode", "디코더의 순서", "다른 디코더 먼저|내장 디코더 먼저").WhenReopened(),
    Check("RemoveCaptionFilter", "다른 자막 필터를 쓰지 않음").WhenReopened(),
    Choice("FilterDebugMode", "연결 과정",
        "표시하지 않음|연결한 필터를 하나씩 보여줌|만들 필터와 연결한 필터를 보여줌|파일에 기록")
        .WhenReopened(),
};

} // namespace Rows
