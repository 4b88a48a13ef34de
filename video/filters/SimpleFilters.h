// The picture filters that are on or off, and have nothing to set. A line here gives one its row in the menu, its box
// in the preferences and its line among the facts about what plays. Its step stands in EnhancementChain.cpp, its option
// in VideoFilterSettings.h, and its English in video/English.ini.
#pragma once

#include "core/texts/MessageTable.h"
#include "video/transform/VideoFilterSettings.h"

struct TSimpleFilter {
    TOption<bool> TVideoFilterSettings::*IsOn;
    const char* Option; // as it is stored
    const char* Row;    // in the menu
    const char* Caption;
    const char* Keys;
    TMessageArray<2> Says;
    const char* Fact;
};

namespace SimpleFilters {
using S = TVideoFilterSettings;

inline constexpr TSimpleFilter plain[] = {
    { &S::MotionBlur, "MotionBlur", "N193", "모션 블러", "Ctrl+F1",
        { "MotionBlurMsg", "모션 블러를 사용하지 않습니다.", "모션 블러를 사용합니다." }, "+MotionBlur" },
    { &S::LowPassFilter, "LowPassFilter", "N107", "부드럽게 (저역 통과)", "Ctrl+F2",
        { "LPFMsg", "저역 통과 필터를 사용하지 않습니다.", "저역 통과 필터를 사용합니다." }, "+Low Pass Filter" },
    { &S::SharpenFilter, "SharpenFilter", "N117", "선명하게", "Ctrl+F3",
        { "SharpenMsg", "샤프닝 필터를 사용하지 않습니다.", "샤프닝 필터를 사용합니다." }, "+Sharpen Filter" },
    { &S::MedianBlockFilter, "MedianBlockFilter", "N195", "세로 중간값 필터", "Ctrl+F4",
        { "MedianBlockFilterMsg", "세로 중간값 필터를 사용하지 않습니다.", "세로 중간값 필터를 사용합니다." },
        "+Median Vert Filter" },
    { &S::MedianCrossFilter, "MedianCrossFilter", "N196", "가로 중간값 필터", "Ctrl+F5",
        { "MedianCrossFilterMsg", "가로 중간값 필터를 사용하지 않습니다.", "가로 중간값 필터를 사용합니다." },
        "+Median Hori Filter" },
    { &S::MeanFilterY, "MeanFilterY", "N197", "밝기 평균 필터", "Ctrl+F6",
        { "MeanFilterYMsg", "밝기 평균 필터를 사용하지 않습니다.", "밝기 평균 필터를 사용합니다." }, "+Mean Y Filter" },
    { &S::MeanFilterUV, "MeanFilterUV", "N198", "색상 선명하게", "Ctrl+F7",
        { "MeanFilterUVMsg", "색상을 선명하게 하지 않습니다.", "색상을 선명하게 합니다." }, "+Mean UV Filter" },
    { &S::GrayScaleFilter, "GrayScaleFilter", "N119", "흑백으로", "Ctrl+F8",
        { "GreyScaleMsg", "컬러로 보여줍니다.", "흑백으로 보여줍니다." }, "+Gray Scale Filter" },
    { &S::AutoLevelFilter, "AutoLevelFilter", "N128", "자동 밝기 조절", "Ctrl+F9",
        { "AutoLevelMsg", "자동 밝기 조절을 사용하지 않습니다.", "자동 밝기 조절을 사용합니다." },
        "+Auto Level Filter" },
};

inline constexpr TSimpleFilter special[] = {
    { &S::HighPassFilter, "HighPassFilter", "N108", "고역 통과", "",
        { "HPFMsg", "고역 통과 필터를 사용하지 않습니다.", "고역 통과 필터를 사용합니다." }, "+High Pass Filter" },
    { &S::LaplaceFilter, "LaplaceFilter", "N109", "라플라스", "",
        { "LaplaceMsg", "라플라스 필터를 사용하지 않습니다.", "라플라스 필터를 사용합니다." }, "+Laplace Filter" },
    { &S::EdgeFindFilter, "EdgeFindFilter", "N110", "윤곽 찾기", "",
        { "EdgeFindMsg", "윤곽선 추출을 사용하지 않습니다.", "윤곽선만 추출해서 보여줍니다." }, "+Edge Find Filter" },
    { &S::EdgeEnhanceFilter, "EdgeEnhanceFilter", "N111", "윤곽 강조", "",
        { "EdgeAmpMsg", "윤곽선을 강조하지 않습니다.", "윤곽선을 강조합니다." }, "+Edge Enhance Filter" },
    { &S::ColorEmbossFilter, "ColorEmbossFilter", "N112", "엠보싱", "",
        { "EmbossMsg", "엠보싱 효과를 사용하지 않습니다.", "엠보싱 효과를 사용합니다." }, "+Color Emboss Filter" },
    { &S::InverseFilter, "InverseFilter", "N194", "색 반전", "",
        { "InverseMsg", "색상을 반전하지 않습니다.", "색상을 반전합니다." }, "+Color Inverse Filter" },
};
} // namespace SimpleFilters
