#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow place[] = {
    Choice("CaptionPos", "위치", "위|가운데|아래"),
    Choice("CaptionScreenPos", "기준", "창의 가장자리|영상의 가장자리, 안쪽으로|영상의 가장자리, 바깥쪽으로"),
    Slider("CaptionPercent", "위아래 여백", -20, 60).In("%"),
    Slider("CaptionTBPixel", "추가로", -200, 200).In("px"),
    Slider("CaptionLRPercent", "좌우 여백", -20, 60).In("%"),
    Slider("CaptionLRPixel", "추가로", -200, 200).In("px"),
    Check("CaptionLimitFrame", "영상보다 넓어지지 않음"),
    Check("CaptionIdxSubPos", "그림 자막도 이 위치에 표시"),
};

} // namespace Rows
