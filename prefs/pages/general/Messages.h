#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow messages[] = {
    Check("VisibleMessage", "화면에 메시지를 표시"),
    Check("ShowStartMsg", "재생을 시작할 때 제목을 표시").If("VisibleMessage"),
    Check("OverlayMessage", "영상 안이 아니라 영상 위에 그림").If("VisibleMessage"),
    Heading("LettersHeading", "글자"),
    Font("MessageFontName", "글꼴"),
    Check("MessageAutoSize", "영상의 크기에 맞춤"),
    Slider("MessageAutoSizeVal", "한 줄의 글자 수", 10, 200).If("MessageAutoSize"),
    Slider("MessageFontSize", "크기", 6, 72).In("pt").Unless("MessageAutoSize"),
    Color("StateMsgColor", "메시지 색"),
    Color("TitleMsgColor", "제목 색"),
    Color("ControlMsgColor", "컨트롤 글자 색"),
    Heading("PlaceHeading", "위치"),
    Slider("MessageLeftPos", "왼쪽에서", 0, 500).In("px"),
    Slider("MessageTopPos", "위에서", 0, 500).In("px"),
};

} // namespace Rows
