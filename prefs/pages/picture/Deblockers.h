#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow deblockers[] = {
    Needs(PostProcessing),
    Heading("TheUsualOneHeading", "기본"),
    Check("PostProcMPlayer", "사용"),
    Check("PostProcAccDeBlk", "더 정확하고 느리게").If("PostProcMPlayer"),
    Heading("SmoothingOfEdgesHeading", "가장자리 완화"),
    Check("PostProcNic", "사용"),
    Check("NicFirst", "기본 방법보다 먼저").If("PostProcNic"),
    Slider("NicXThr", "가로 한계", 0, 255).If("PostProcNic").Clamped(),
    Slider("NicYThr", "세로 한계", 0, 255).If("PostProcNic").Clamped(),
    Heading("ThatOfMpegHeading", "MPEG-4 방식"),
    Check("XVIDPostProcess", "사용"),
    Check("XVIDPPDeblockY", "밝기의 블록").If("XVIDPostProcess"),
    Check("XVIDPPDeblockUV", "색의 블록").If("XVIDPostProcess"),
    Check("XVIDPPDeringY", "밝기의 링잉").If("XVIDPostProcess"),
    Check("XVIDPPDeringUV", "색의 링잉").If("XVIDPostProcess"),
};

} // namespace Rows
