#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow places[] = {
    Note("PlacesNote", "메뉴와 키로 창을 보낼 수 있는 다섯 위치입니다. \"그대로\"인 값은 바뀌지 않습니다."),
};

} // namespace Rows
