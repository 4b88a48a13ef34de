#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow outCSP[] = {
    Needs(PictureWork),
    Check("HQYV12RGB", "RGB로 바꿀 때 고품질로"),
    Check("REC709", "색 정보가 없는 영상은 BT.709로 봄"),
    Check("GeFYV12Fix", "YV12의 색을 한 칸 오른쪽으로 옮김"),
    Choice("VideoAlign", "메모리의 줄 정렬", "4=64바이트|128=128바이트").Else(4),
    Heading("YuvThatTheHeading", "렌더러에 주는 YUV").InColumns(3),
    Check("Output_YV12", "YV12").WhenReopened(),
    Check("OutputIYUV", "IYUV").WhenReopened(),
    Check("OutputYUY2", "YUY2").WhenReopened(),
    Check("OutputUYVY", "UYVY").WhenReopened(),
    Check("OutputYVYU", "YVYU").WhenReopened(),
    Heading("RgbThatItHeading", "렌더러에 주는 RGB").InColumns(2),
    Check("OutputRGB32", "RGB32").WhenReopened(),
    Check("OutputRGB32BF", "RGB32, 비트 마스크").WhenReopened(),
    Check("OutputRGB24", "RGB24").WhenReopened(),
    Check("OutputRGB24BF", "RGB24, 비트 마스크").WhenReopened(),
    Check("OutputRGB565", "RGB565").WhenReopened(),
    Check("OutputRGB565BF", "RGB565, 비트 마스크").WhenReopened(),
    Check("OutputRGB555", "RGB555").WhenReopened(),
    Check("OutputRGB555BF", "RGB555, 비트 마스크").WhenReopened(),
};

} // namespace Rows
