#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow userFilters[] = {
    Note("UserFiltersNote",
        "여기 있는 필터는 고른 방법대로 모든 파일에 쓰입니다. 위에 있는 것이 먼저입니다. 끄면 아무 영향이 없습니다."),
};

inline constexpr TPageRow extCodecs[] = {
    Note("ExtCodecsNote",
        "다른 사람이 만든 스플리터와 디코더입니다. 스플리터와 디코더 페이지에서 형식마다 고를 수 있습니다."),
};

} // namespace Rows
