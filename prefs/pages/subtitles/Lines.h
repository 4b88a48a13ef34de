#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow lines[] = {
    Choice("CaptionAlign", "정렬", "왼쪽|가운데|오른쪽"),
    Check("CaptionParaAlign", "왼쪽이나 오른쪽 정렬을 가운데의 한 덩어리로").If("CaptionAlign", 0, 2),
    Check("CaptionAutoParaAlign", "\"-\"로 시작하는 대화는 가운데의 한 덩어리로"),
    Check("CaptionBreakWord", "긴 줄은 낱말 사이에서 나눔"),
    Check("CaptionTagIgnore", "파일의 줄 바꿈을 무시"),
    Check("CaptionAutoAddBR", "SAMI 파일의 줄 끝도 줄 바꿈으로 봄").WhenReopened(),
    Check("CaptionOneTwoLine", "한 줄도 두 줄의 윗줄 자리에 표시"),
    Check("CaptionVert", "세로로 씀"),
    Choice("CaptionRotate", "뒤집기", "하지 않음|좌우|상하|좌우와 상하"),
};

} // namespace Rows
