#pragma once

#include "engine/Player.h"
#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow slideShow[] = {
    Check("VisOnImagePlay", "그림 파일을 열면 슬라이드 쇼로 표시").WhenReopened(),
    Check("SVPhotosOwnSize", "연 그림은 원래 크기로 그림").If("VisOnImagePlay").Then([](TPlayer& player) {
        if (player.Now.IsFilm) // a photo counts as one, what is drawn for music doesn't
            FitWindow(player);
    }),
    Number("SVPersistTime", "그림마다", 1, 3600).In("s"),
    Number("FrameRate", "초당 화면 수", 1, 120).WhenReopened(),
    Check("SVRandomSelect", "무작위 순서로"),
    Choice("SVSelectEffect", "전환",
        "없음|겹쳐서 바꿈|가운데에서 커짐|오른쪽에서|5=위에서|아래에서|왼쪽 위에서|왼쪽 아래에서|"
        "오른쪽 위에서|오른쪽 아래에서|무작위")
        .Else(3),
    Slider("SVLevel", "전환 속도", 1, 100).If("SVSelectEffect"),
    Choice("SVBackSize", "그림 배치", "비율을 유지|화면을 채움"),
    Check("SVChangeVisRes", "아래의 크기로 그림"),
    Number("SVWidthVis", "너비", 16, 8192).In("px").If("SVChangeVisRes"),
    Number("SVHeightVis", "높이", 16, 8192).In("px").If("SVChangeVisRes"),
};

} // namespace Rows
