#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow picture[] = {
    Choice("VideoRenderDevice", "영상 출력", VideoRenderers).Then(Rewire),
    Choice("ReplaceOverlayMixerRen", "출력할 수 없을 때", "0,1,2,4,7=셰이더와 크기 조절 방법 없이|3,5,6,8=보통 (권장)"),
    Check("DontShowReplaceOverlayMixerDlg", "그때 묻지 않음"),
    Choice("VMR9ResizerMode", "크기 조절 방법",
        "가장 가까운 화소|선형 (권장)|선형 (셰이더)|3차, 부드럽게|3차, 보통|3차, 선명하게")
        .Else(1),
    Check("CaptionVMRBiLiner2", "크기가 바뀐 자막을 부드럽게"),
    Heading("AroundThePictureHeading", "영상 주위"),
    Check("ColorKeyUseMarginColor", "컬러 키의 색으로 칠함"),
    Check("DefaultOverlayColorKey", "기본 컬러 키를 사용").If("ColorKeyUseMarginColor"),
    Color("OverlayColorKey_2", "컬러 키").If("ColorKeyUseMarginColor").Unless("DefaultOverlayColorKey"),
};

} // namespace Rows
