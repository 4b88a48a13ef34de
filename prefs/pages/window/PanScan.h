#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow panScan[] = {
    Check("AutoPanAndScanUse", "검은 띠가 줄어들도록 영상을 자동으로 확대"),
    Choice("AutoPanAndScanUnder", "대상", "아래 비율보다 넓은 영상|아래 비율보다 좁은 영상").If("AutoPanAndScanUse"),
    Number("AutoPanAndScanWidth", "비율의 가로", 1, 100).In("", 1, 2).If("AutoPanAndScanUse"),
    Number("AutoPanAndScanHeight", "비율의 세로", 1, 100).In("", 1, 2).If("AutoPanAndScanUse"),
    Slider("AutoPanAndScanSize", "띠를 채울 정도", 0, 100).In("%").If("AutoPanAndScanUse").Clamped(),
    Slider("AutoPanAndScanPos", "위로 이동", -100, 100).In("%").If("AutoPanAndScanUse").Clamped(),
    Check("AutoPanAndScanPosCap", "자막이 있을 때만 이동").If("AutoPanAndScanUse"),
};

} // namespace Rows
