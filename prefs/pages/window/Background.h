#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow background[] = {
    Heading("WhileNothingPlaysHeading", "재생하지 않을 때"),
    Check("FollowBkgnd", "창의 크기를 그림에 맞춤").Then(FitIdleWindow),
    Number("WindowWidth", "너비", 16, 8192).In("px").Unless("FollowBkgnd").Then(FitIdleWindow),
    Number("WindowHeight", "높이", 16, 8192).In("px").Unless("FollowBkgnd").Then(FitIdleWindow),
    Slider("WindowSizeRatio", "배율", 25, 400).In("%").Then(FitIdleWindow),
    Check("LogoRandomSelect", "시작할 때마다 다른 그림"),
    Needs(ChosenBackground),
    Choice("LogoDrawMode", "그림 배치", "가운데|바둑판|늘이기|비율대로 늘이기"),
    Check("LogoBkColorAutoDetect", "그림에서 바탕색을 가져옴"),
    Color("LogoBkColor", "바탕색").Unless("LogoBkColorAutoDetect"),
    Needs(nullptr),
    Heading("DialogsThatOpenHeading", "앞으로 열 대화 상자"),
    Slider("FormScaleValue", "글자 크기", 50, 300).In("%"),
    Color("FormDefFontColorVal", "글자 색").SwitchedBy("FormDefFontColorUse"),
};

} // namespace Rows
