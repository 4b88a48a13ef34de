#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow opening[] = {
    Folder("InitFolder", "시작 폴더"),
    Choice("OpenWithFileMode", "파일 하나를 열면", "그 파일만|이름이 비슷한 파일도|폴더의 모든 파일"),
    Check("FindPrevNextFile", "목록이 끝나면 폴더에서 이전/다음 파일을 찾음"),
    Check("AutoExternalAudio", "이름이 같은 소리 파일도 함께 엶").WhenReopened(),
    Check("AutoPlayNextFile", "재생할 수 없는 파일은 묻지 않고 건너뜀"),
    Check("UseAutoPlayAudio", "음악에서만 (영상은 거기서 멈춤)").If("AutoPlayNextFile"),
    Check("AdvancedDragDrop", "끌어 놓은 글자와 링크도 엶"),
    Heading("TitlesHeading", "제목"),
    Check("CannotGetTitleInfo", "태그 대신 파일 이름을 제목으로 사용").WhenReopened(),
    Check("TitleShowPlaylistIndex", "제목 앞에 목록의 번호를 표시").WhenReopened(),
    Text("AdvTitleFormat", "형식").WhenReopened(),
    Note("FormatNote", "예: [%artist% - ]%title%"),
};

} // namespace Rows
