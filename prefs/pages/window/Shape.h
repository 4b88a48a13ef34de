#pragma once

#include "engine/Player.h"
#include "prefs/PageRow.h"
#include "skin/window/WindowFrame.h"

namespace Rows {

inline void KeepRatio(TPlayer& player) { player.Frame->Reconstrain(); } // of a window that does

inline constexpr TPageRow shape[] = {
    Choice("VideoFrameSize", "창 안의 영상", "창에 맞춤|0.5배 크기|원래 크기|1.5배 크기|2배 크기"),
    Check("AutoCalPersist", "비율을 자동으로 선택").Then(KeepRatio),
    Choice("PersistScreen", "비율", "유지하지 않음|원본 비율(SAR)|출력 비율(DAR)|4:3|16:9|1.85:1|2.35:1|사용자 비율")
        .Unless("AutoCalPersist")
        .Then(KeepRatio),
    Number("CustomWidth", "사용자 너비", 1, 10000)
        .In("px")
        .If("PersistScreen", 7)
        .Unless("AutoCalPersist")
        .Then(KeepRatio),
    Number("CustomHeight", "사용자 높이", 1, 10000)
        .In("px")
        .If("PersistScreen", 7)
        .Unless("AutoCalPersist")
        .Then(KeepRatio),
    Check("UseFrameForPersist", "창의 비율을 영상에 맞춤").Then(KeepRatio),
    Check("LargeScreenRatio", "남는 부분 없이 채움"),
    Heading("AMonitorWhoseHeading", "화소가 정사각형이 아닌 모니터"),
    Choice("MonDeskARDiff", "보정",
        "보정하지 않음|4:3 모니터|16:9 모니터|1.85:1 모니터|2.35:1 모니터|모니터 크기로 자동 보정|"
        "사용자 모니터 크기")
        .Then(KeepRatio),
    Number("CustomARDifWidth", "모니터 너비", 0, 10000).In("mm").If("MonDeskARDiff", 6).Then(KeepRatio),
    Number("CustomARDifHeight", "모니터 높이", 0, 10000).In("mm").If("MonDeskARDiff", 6).Then(KeepRatio),
};

} // namespace Rows
