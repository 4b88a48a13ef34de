#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow scripts[] = {
    Text("CaptionExternalExtStr", "스타일 그대로 그릴 파일").SwitchedBy("CaptionUseExternalExt").WhenReopened(),
    Check("CaptionExternalRTRender", "움직이는 효과를 표시").If("CaptionUseExternalExt"),
    Check("CaptionExternalForceStyle", "내 글꼴과 색을 대신 사용").If("CaptionUseExternalExt"),
    Check("CaptionExternalOnVid", "검은 띠에는 그리지 않음").If("CaptionUseExternalExt"),
};

} // namespace Rows
