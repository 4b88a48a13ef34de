#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow resizeMethod[] = {
    Needs(Resizing),
    Choice("ResizeMode", "방법",
        "빠른 선형|선형|3차|실험적|가장 가까운 화소|면적 평균|7=가우스|싱크|란초스|스플라인|단순|"
        "가운데를 보존하며 늘임"),
    Choice("ResizeInterlace", "필드별로", "하지 않음|항상|인터레이스 영상만").Else(1),
    Heading("ForSingleMethodsHeading", "방법별 값 (0은 기본값)"),
    Slider("MpBicubicParam", "3차: 선명도", 0, 100).If("ResizeMode", 2).Clamped(),
    Slider("MXParam", "실험적: 지수", 0, 100).In("", 10, 1).If("ResizeMode", 3).Clamped(),
    Slider("MpGaussParam", "가우스: 선명도", 0, 100).In("", 10, 1).If("ResizeMode", 7).Clamped(),
    Slider("MpLanczosParam", "란초스: 범위", 0, 10).In("px").If("ResizeMode", 9).Clamped(),
    Slider("SmWarpHParam", "늘임: 가로", 100, 3000).In("×", 1000, 2).If("ResizeMode", 12),
    Slider("SmWarpVParam", "늘임: 세로", 100, 3000).In("×", 1000, 2).If("ResizeMode", 12),
    Heading("WhileResizingHeading", "크기를 바꾸면서"),
    Slider("MpLumBlurParam", "밝기를 흐리게", 0, 200).In("", 100, 2).If("ResizeMode", 0, 1, 2, 3, 4, 5, 7, 8, 9, 10),
    Slider("MpCromBlurParam", "색을 흐리게", 0, 200).In("", 100, 2).If("ResizeMode", 0, 1, 2, 3, 4, 5, 7, 8, 9, 10),
    Slider("MpLumSharpenParam", "밝기를 그 흐림만큼 선명하게", 0, 99)
        .In("%")
        .If("MpLumBlurParam")
        .If("ResizeMode", 0, 1, 2, 3, 4, 5, 7, 8, 9, 10)
        .Clamped(),
    Slider("MpCromSharpenParam", "색을 그 흐림만큼 선명하게", 0, 99)
        .In("%")
        .If("MpCromBlurParam")
        .If("ResizeMode", 0, 1, 2, 3, 4, 5, 7, 8, 9, 10)
        .Clamped(),
};

} // namespace Rows
