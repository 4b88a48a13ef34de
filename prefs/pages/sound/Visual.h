#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow visual[] = {
    Choice("NotUseVisOnTray", "음악과 함께 시작", "항상|최소화되어 있지 않으면|창이 맨 앞에 있으면|하지 않음"),
    Check("VisOnFullScreen", "전체 화면에서는 항상 표시"),
    Check("MinMainHeight", "시각화가 없으면 창을 작게 접음"),
    Choice("AudioVisScreen", "화면", "아래의 효과|무작위 도형|검은 화면|슬라이드 쇼"),
    Heading("ChangingByItselfHeading", "자동 변경"),
    Choice("VisUseMode", "변경", "하지 않음|모든 시각화 중에서|목록에 있는 것 중에서"),
    Choice("VisSelMode", "순서", "무작위|차례로|거꾸로").If("VisUseMode"),
    Choice("VisTimeMode", "간격", "무작위 시간|아래의 시간").If("VisUseMode").Else(1),
    Number("VisTimeVal", "시간", 1, 3600).In("s").If("VisUseMode").If("VisTimeMode"),
    Heading("WordsOnItHeading", "슬라이드 쇼의 곡 정보"),
    Lines("SVAlbumInfo", "표시").SwitchedBy("AudioVisText").WhenReopened(),
    Font("SVFontName", "글꼴").If("AudioVisText"),
    Slider("SVFontSize", "크기", 6, 100).In("pt").If("AudioVisText"),
};

} // namespace Rows
