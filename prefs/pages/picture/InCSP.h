#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow inCSP[] = {
    Needs(PictureWork),
    Note("InputNote", "영상 처리가 디코더에서 받는 색 형식입니다. RGB32는 항상 받습니다."),
    Heading("YuvInPlanesHeading", "평면 YUV").InColumns(4),
    Check("InputYV12", "YV12").WhenReopened(),
    Check("InputIYUV", "IYUV").WhenReopened(),
    Check("InputYUV9", "YUV9").WhenReopened(),
    Check("InputY800", "Y800").WhenReopened(),
    Check("Input444P", "444P").WhenReopened(),
    Check("Input422P", "422P").WhenReopened(),
    Check("Input411P", "411P").WhenReopened(),
    Heading("PackedYuvHeading", "묶음 YUV").InColumns(4),
    Check("InputYUY2", "YUY2").WhenReopened(),
    Check("InputYVYU", "YVYU").WhenReopened(),
    Check("InputUYVY", "UYVY").WhenReopened(),
    Heading("RgbHeading", "RGB").InColumns(4),
    Check("InputRGB24", "RGB24").WhenReopened(),
    Check("InputRGB565", "RGB565").WhenReopened(),
    Check("InputRGB555", "RGB555").WhenReopened(),
    Heading("DecoderHeading", "디코더"),
    Check("ForceInputYV12", "연결한 뒤 YV12로 바꾸도록 요청").If("InputYV12").WhenReopened(),
};

} // namespace Rows
