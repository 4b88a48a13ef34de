#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow repeating[] = {
    Heading("RepeatingHeading", "반복"),
    Number("NorRepeatCnt", "두 지점 사이", 1, 10000).In("×"),
    Check("AutoRepeatStart", "끝 지점을 정하면 바로 시작"),
    Number("CapRepeatCnt", "자막 한 줄", 1, 1000).In("×"),
    Number("FastRepeatCnt", "방금 지난 부분", 1, 1000).In("×"),
    Number("FastRepeatTime", "그 길이", 1, 600).In("s"),
    Heading("SkippingHeading", "건너뛰기"),
    Choice("SkipStarModet", "시작 부분", "모두 재생|건너뜀|시작 부분만 재생"),
    Number("SkipStartPos", "건너뛸 길이", 0, 86400).In("s").If("SkipStarModet", 1),
    Number("SkipPlayLength", "재생할 길이", 0, 86400).In("s").If("SkipStarModet", 2),
    Number("SkipEndPos", "끝 부분을 건너뜀", 0, 86400).In("s").SwitchedBy("UseSkipEnd"),
    Check("UseSkipOnlyVideo", "영상에서만 건너뜀"),
    Check("UseOnSeamless", "이어서 재생하는 각 파일에서도 건너뜀"),
};

} // namespace Rows
