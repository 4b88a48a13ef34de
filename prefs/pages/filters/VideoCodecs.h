// prefs/pages/filters/VideoCodecs.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow videoCodecs[] = {
    Note("DecodersNote", "각 형식을 먼저 맡을 디코더입니다."),
    Choice("ExtCodecMPEG1Video", "MPEG-1", Filters<Mpeg1Video, 0, 2>).WhenReopened(),
    Choice("ExtCodecMPEG2Video", "MPEG-2", Filters<Mpeg2Video, 0, 1>).WhenReopened(),
    Choice("ExtXvidVideo", "Xvid", Filters<XvidVideo, 0, 1>).WhenReopened(),
    Choice("ExtDivX3Video", "DivX 3", Filters<DivX3Video, 0, 1>).WhenReopened(),
    Choice("ExtDivX4Video", "DivX 4, MPEG-4", Filters<DivX4Video, 0, 1>).WhenReopened(),
    Choice("ExtDivX5Video", "DivX 5", Filters<DivX5Video, 0, 1>).WhenReopened(),
    Choice("ExtH264Video", "H.264", Filters<H264Video, 0, 1>).WhenReopened(),
    Choice("ExtAVC1Video", "H.264 (AVC1)", Filters<Avc1Video, 0, 1>).WhenReopened(),
    Choice("ExtWVC1Video", "VC-1", Filters<Vc1Video, 0, 1>).WhenReopened(),
};

} // namespace Rows
