#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow resize[] = {
    Needs(PictureWork),
    Choice("DoubleSampling", "크기 조절", "작은 영상만|항상|하지 않음").Else(2).Then(FitWindow),
    Number("DSLimWidth", "작은 영상의 너비", 16, 8192).In("px").If("DoubleSampling", 0).Then(FitWindow),
    Number("DSLimHeight", "작은 영상의 높이", 16, 8192).In("px").If("DoubleSampling", 0).Then(FitWindow),
    Check("DSLimOper", "양쪽 모두 작을 때만").If("DoubleSampling", 0).Then(FitWindow),
    Heading("TheNewSizeHeading", "새 크기"),
    Choice("MpNewSizeMode", "기준", "너비와 높이|배율|비율").If("DoubleSampling", 0, 1).Then(FitWindow),
    Number("MpNewSizeWidth", "너비", 320, 16384)
        .In("px")
        .If("DoubleSampling", 0, 1)
        .If("MpNewSizeMode", 0)
        .Then(FitWindow),
    Number("MpNewSizeHeight", "높이", 240, 16384)
        .In("px")
        .If("DoubleSampling", 0, 1)
        .If("MpNewSizeMode", 0)
        .Then(FitWindow),
    Check("MpHoriSizeOnly", "높이는 너비를 따라감").If("DoubleSampling", 0, 1).If("MpNewSizeMode", 0).Then(FitWindow),
    Number("MpNewSizeMul", "배율", 400, 5000)
        .In("×", 1000, 2)
        .If("DoubleSampling", 0, 1)
        .If("MpNewSizeMode", 1)
        .Then(FitWindow),
    Number("MpNewRateWidth", "비율의 가로", 400, 50000)
        .In("", 1000, 2)
        .If("DoubleSampling", 0, 1)
        .If("MpNewSizeMode", 2)
        .Then(FitWindow),
    Number("MpNewRateHeight", "비율의 세로", 400, 50000)
        .In("", 1000, 2)
        .If("DoubleSampling", 0, 1)
        .If("MpNewSizeMode", 2)
        .Then(FitWindow),
    Check("MpKeepOrgRate", "그 안에서 영상의 비율을 유지").If("DoubleSampling", 0, 1).Then(FitWindow),
    Check("AfterDSImage", "크기를 바꾼 뒤에 후처리").If("DoubleSampling", 0, 1),
};

} // namespace Rows
