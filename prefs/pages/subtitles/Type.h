#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow type[] = {
    Font("CaptionFontNameMain", "글꼴"),
    Font("CaptionFontNameSub", "없는 글자의 글꼴"),
    Slider("CaptionLineNum", "크기 (한 줄의 글자 수)", 10, 150),
    Slider("CaptionScaleX", "너비", 25, 300).In("%").If("CaptionRenderMode", 1),
    Slider("CaptionScaleY", "높이", 25, 300).In("%").If("CaptionRenderMode", 1),
    Slider("CaptionChWidth", "글자 간격", -20, 50).In("px"),
    Slider("CaptionChHeight", "줄 간격", -20, 50).In("px"),
    Choice("CaptionCharset", "오래된 파일의 문자",
        "한국어|서유럽|시스템 언어|기호|일본어|중국어 간체|중국어 번체|OEM|한국어 조합형|히브리어|아랍어|"
        "그리스어|터키어|베트남어|태국어|동유럽|키릴 문자|Mac|발트어")
        .Else(2)
        .WhenReopened(),
    Heading("StyleHeading", "모양").InColumns(2),
    Check("CaptionBold", "굵게"),
    Check("CaptionItalian", "기울임"),
    Check("CaptionUnderline", "밑줄"),
    Check("CaptionHTML", "파일의 색과 모양을 사용"),
};

} // namespace Rows
