#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow remote[] = {
    Text("WinLIRCUrl", "LIRC 서버").SwitchedBy("UseWinLIRC"),
    Text("uICEUrl", "uICE 서버").SwitchedBy("UseuICE"),
    Note("TeachNote", "단추의 동작은 \"단축키\" 페이지에서 정합니다."),
};

} // namespace Rows
