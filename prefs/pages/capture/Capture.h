#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow capture[] = {
    Folder("CaptureFolder", "캡처 폴더"),
    Choice("DirectCaptureFormat", "화면을 저장할 형식", "BMP|JPEG|PNG"),
    Note("RecordersNote", "동영상, 오디오, 고급 캡처의 설정은 각각의 캡처 창에서 고릅니다."),
};

} // namespace Rows
