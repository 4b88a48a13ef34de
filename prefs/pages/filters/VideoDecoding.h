#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow videoDecoding[] = {
    Note("OwnDecoderNote", "내장 영상 디코더의 설정입니다."),
    Choice("lavIDCT", "역변환", "자동|정수|단순한 정수|14=Xvid와 같게|20=실수").WhenReopened(),
    Choice("lavErrorResil", "오류 검사", "하지 않음|보통|엄격하게|아주 엄격하게").Else(1).WhenReopened(),
    Choice("lavErrorConceal", "깨진 부분", "그대로 둠|움직임으로 추측|가장자리를 다듬음|둘 다").Else(3).WhenReopened(),
    Choice("lm2Deinterlace", "MPEG-1, 2의 인터레이스", "자동|엮음|섞음|줄을 늘임").If("CodecMPEG2"),
    Heading("SpeedHeading", "정확함보다 속도"),
    Check("laFastH264Dec", "H.264의 블록 제거를 일부 건너뜀").WhenReopened(),
    Check("laFsstMPEG2", "MPEG-2를 빠르게 디코딩").WhenReopened(),
    Heading("EncoderFaultsHeading", "잘못 만들어진 MPEG-4"),
    Check("lavBugAutoSelect", "인코더의 오류를 자동으로 찾음").WhenReopened(),
    Heading("KnownFaultsHeading", "항상 바로잡을 오류").InColumns(2),
    Check("lavBugXvidInterlace", "Xvid의 인터레이스").WhenReopened(),
    Check("lavBugUMP4", "UMP4").WhenReopened(),
    Check("lavBugPadding", "패딩 비트").WhenReopened(),
    Check("lavBugXvidDivxChroma", "Xvid와 DivX의 색차").WhenReopened(),
    Check("lavBugStandardChroma", "표준과 다른 색차").WhenReopened(),
    Check("lavBugDivX52Chroma", "DivX 5.02의 색차").WhenReopened(),
    Check("lavBugDBlockSize", "직접 예측의 블록 크기").WhenReopened(),
    Check("lavBugEdge", "가장자리").WhenReopened(),
};

} // namespace Rows
