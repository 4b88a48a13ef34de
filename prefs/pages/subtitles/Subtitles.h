#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow subtitles[] = {
    Check("CaptionVisible", "자막을 표시"),
    Choice("CaptionDrawMode", "그리는 곳", "1=영상 안에|영상 위에").Else(2),
    Choice("CaptionRenderMode", "글자 모양", "거친 가장자리 (빠름)|부드러운 가장자리"),
    Check("CaptionBlur", "크게 그린 뒤 줄임").If("CaptionRenderMode", 0),
    Check("CaptionMoreBlur", "더 크게 그림").If("CaptionRenderMode", 0).If("CaptionBlur"),
    Slider("CaptionBlendVal", "반투명, 불투명도", 0, 255).In("%", 2.55).SwitchedBy("CaptionTrans"),
    Check("CaptionFade", "서서히 나타나고 사라짐"),
    Check("CaptionUseAltColor", "SAMI 파일이 정한 글자 색을 사용"),
    Choice("CaptionCCToSub", "클로즈드 캡션 (CC)", "표시하지 않음|자막으로 표시|디스크에서만, 재생 중에 켜고 끔")
        .WhenReopened(),
    Heading("WhatIsShownHeading", "표시할 줄"),
    Number("CaptionCntFixLine", "다른 언어마다 비워 둘 줄", 1, 100).SwitchedBy("CaptionUseFixLine"),
    Number("CaptionAutoStopTime", "끝이 없는 줄, 글자마다", 10, 10000).In("ms").SwitchedBy("CaptionUseAutoStop"),
    Heading("MovingThemInHeading", "싱크 조절 간격"),
    Number("CaptionSyncFirst", "작은 간격", 10, 60000).In("ms"),
    Number("CaptionSyncSecond", "큰 간격", 10, 60000).In("ms"),
};

} // namespace Rows
