#pragma once

#include "prefs/Effects.h"
#include "video/filters/SimpleFilters.h"

#include <algorithm>

namespace Rows {

constexpr std::array shapeRows {
    Needs(PictureWork),
    Choice("RotateImage", "회전", "하지 않음|왼쪽으로, 뒤집어서|오른쪽으로|왼쪽으로|왼쪽으로, 좌우를 바꿔서")
        .Then(FitWindow),
    Heading("FiltersHeading", "필터").InColumns(3),
    Check("ChangeTBFilter", "영상 뒤집기"),
    Check("ScreenReverse", "모두 뒤집기"),
    Check("HistogramFilter", "히스토그램"),
    Needs(PictureEffects),
    Check("ChangeLRFilter", "좌우 바꾸기"),
};

constexpr std::array planeRows {
    Heading("PlanesThatAreHeading", "위치 어긋남"),
    Check("ImageOffset", "밝기와 색을 따로 옮김"),
    Slider("LumOffsetX", "밝기, 오른쪽으로", -32, 32).In("px").If("ImageOffset"),
    Slider("LumOffsetY", "밝기, 아래로", -32, 32).In("px").If("ImageOffset"),
    Slider("ChromOffsetX", "색, 오른쪽으로", -32, 32).In("px").If("ImageOffset"),
    Slider("ChromOffsetY", "색, 아래로", -32, 32).In("px").If("ImageOffset"),
};

inline constexpr auto pictureEffects = [] {
    std::array<TPageRow,
        shapeRows.size() + std::size(SimpleFilters::plain) + std::size(SimpleFilters::special) + planeRows.size()>
        rows;
    const auto box = [](const TSimpleFilter& filter) { return Check(filter.Option, filter.Caption); };
    auto* end = std::ranges::copy(shapeRows, rows.data()).out;
    end = std::ranges::transform(SimpleFilters::plain, end, box).out;
    end = std::ranges::transform(SimpleFilters::special, end, box).out;
    std::ranges::copy(planeRows, end);
    return rows;
}();

} // namespace Rows
