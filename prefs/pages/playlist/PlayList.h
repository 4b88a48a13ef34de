#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow playList[] = {
    Check("CheckPlayListDuplicate", "같은 파일은 한 번만 추가"),
    Check("PlayListAddLast", "끌어 놓거나 붙여 넣은 파일을 항상 끝에 추가"),
    Check("AutoGetPlayListTitle", "추가할 때 노래의 제목과 길이를 읽음"),
    Check("EmptyPlayList", "시작할 때마다 목록을 비움"),
    Heading("LookHeading", "표시"),
    Check("DisplayPlayListIndex", "번호를 표시"),
    Check("DisplayPlayListTime", "길이를 표시"),
    Check("DisplayPlayListFile", "제목 대신 파일 이름을 표시"),
    Font("PlayListFontName", "글꼴"),
    Slider("PlayListFontSize", "크기", 6, 36).In("pt"),
    Slider("PLAlphaValue", "불투명도", 20, 255).In("%", 2.55),
    Heading("WhenAFileHeading", "파일을 지울 때"),
    Check("DeleteRecycleBin", "휴지통으로 보냄"),
    Check("DeleteWithSubtitle", "자막도 함께"),
    Check("AutoPlayDeleteFile", "다음 파일을 재생"),
};

} // namespace Rows
