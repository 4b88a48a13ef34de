#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow seeking[] = {
    Heading("StepsHeading", "이동 간격"),
    Number("Play1stSec", "작은 이동", 1, 3600).In("s"),
    Number("Play2ndSec", "중간 이동", 1, 3600).In("s"),
    Number("Play3rdSec", "큰 이동", 1, 3600).In("s"),
    Number("Play4thSec", "아주 큰 이동", 1, 3600).In("s"),
    Check("UseIncSeeking", "키를 누르고 있으면 간격이 늘어남"),
    Check("UseDirKeyFrame", "가까운 키 프레임으로 이동 (더 빠름)"),
    Heading("SeekBarHeading", "탐색 막대"),
    Check("UseAVIKeyFrame", "가까운 키 프레임으로 이동 (더 빠름)"),
    Check("UseMouseDirMove", "끄는 동안 항상 영상이 따라옴"),
    Check("SeekTooltipDisplay", "마우스 옆에 시간을 표시"),
};

} // namespace Rows
