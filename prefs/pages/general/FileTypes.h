#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow fileTypes[] = {
    Note("TypesNote", "열기 창과 폴더에서 찾을 확장자입니다. 점 없이 쓰고 \";\"로 구분합니다."),
    Text("VideoExtFilterMsg", "영상").SwitchedBy("VideoExtFilterUse"),
    Text("AudioExtFilterMsg", "음악").SwitchedBy("AudioExtFilterUse"),
    Text("ImageExtFilterMsg", "그림").SwitchedBy("ImageExtFilterUse"),
    Text("PlayListExtFilterMsg", "목록과 압축 파일").SwitchedBy("PlayListExtFilterUse"),
    Text("SubtitleExtFilterMsg", "자막").SwitchedBy("SubtitleExtFilterUse"),
    Text("ImgExtFilterMsg", "디스크 이미지").SwitchedBy("ImgExtFilterUse"),
    Text("OtherExtFilterMsg", "기타").SwitchedBy("OtherExtFilterUse"),
};

} // namespace Rows
