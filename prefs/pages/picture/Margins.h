#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow margins[] = {
    Needs(PictureWork),
    Slider("LeftSpace", "왼쪽", -300, 300).In("px").Then(FitWindow),
    Slider("RightSpace", "오른쪽", -300, 300).In("px").Then(FitWindow),
    Slider("TopSpace", "위", -50, 50).In("%").Then(FitWindow),
    Slider("TopSpacePix", "위, 추가로", -300, 300).In("px").Then(FitWindow),
    Slider("BottomSpace", "아래", -50, 50).In("%").Then(FitWindow),
    Slider("BottomSpacePix", "아래, 추가로", -300, 300).In("px").Then(FitWindow),
    Slider("VideoMarginPos", "영상의 세로 위치", 0, 100).In("%"),
    Check("NoMarginCaption", "자막이 없으면 여백을 두지 않음").Then(FitWindow),
    Choice("VideoExtendMode", "비율에 맞춤", PictureShapes).Then(FitWindow),
};

} // namespace Rows
