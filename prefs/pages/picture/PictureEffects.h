// prefs/pages/picture/PictureEffects.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow pictureEffects[] = {
    Needs(PictureWork),
    Choice("RotateImage", "회전", "하지 않음|왼쪽으로, 뒤집어서|오른쪽으로|왼쪽으로|왼쪽으로, 좌우를 바꿔서")
        .Then(FitWindow),
    Heading("FiltersHeading", "필터").InColumns(3),
    Check("ChangeTBFilter", "영상 뒤집기"),
    Check("ScreenReverse", "모두 뒤집기"),
    Check("HistogramFilter", "히스토그램"),
    Needs(PictureEffects),
    Check("ChangeLRFilter", "좌우 바꾸기"),
    Check("GrayScaleFilter", "흑백"),
    Check("InverseFilter", "색 반전"),
    Check("AutoLevelFilter", "자동 밝기"),
    Check("MotionBlur", "모션 블러"),
    Check("LowPassFilter", "부드럽게"),
    Check("SharpenFilter", "선명하게"),
    Check("MedianBlockFilter", "세로 중간값"),
    Check("MedianCrossFilter", "가로 중간값"),
    Check("HighPassFilter", "고역 통과"),
    Check("MeanFilterY", "밝기 평균"),
    Check("MeanFilterUV", "색 평균"),
    Check("LaplaceFilter", "라플라스"),
    Check("EdgeFindFilter", "윤곽 찾기"),
    Check("EdgeEnhanceFilter", "윤곽 강조"),
    Check("ColorEmbossFilter", "엠보싱"),
    Heading("PlanesThatAreHeading", "위치 어긋남"),
    Check("ImageOffset", "밝기와 색을 따로 옮김"),
    Slider("LumOffsetX", "밝기, 오른쪽으로", -32, 32).In("px").If("ImageOffset"),
    Slider("LumOffsetY", "밝기, 아래로", -32, 32).In("px").If("ImageOffset"),
    Slider("ChromOffsetX", "색, 오른쪽으로", -32, 32).In("px").If("ImageOffset"),
    Slider("ChromOffsetY", "색, 아래로", -32, 32).In("px").If("ImageOffset"),
};

} // namespace Rows
