// prefs/pages/filters/VideoCodecs.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow videoCodecs[] = {
    Note("DecodersNote", "이 컴퓨터에서 각 형식을 맡는 디코더입니다."),
    Choice("ExtCodecMPEG1Video", "MPEG-1", Decoders<Mpeg1Video, 2>),
    Choice("ExtCodecMPEG2Video", "MPEG-2", Decoders<Mpeg2Video, 1>),
    Choice("ExtXvidVideo", "Xvid", Decoders<XvidVideo, 1>),
    Choice("ExtDivX3Video", "DivX 3", Decoders<DivX3Video, 1>),
    Choice("ExtDivX4Video", "DivX 4, MPEG-4", Decoders<DivX4Video, 1>),
    Choice("ExtDivX5Video", "DivX 5", Decoders<DivX5Video, 1>),
    Choice("ExtH264Video", "H.264", Decoders<H264Video, 1>),
    Choice("ExtAVC1Video", "H.264 (AVC1)", Decoders<Avc1Video, 1>),
    Choice("ExtWVC1Video", "VC-1", Decoders<Vc1Video, 1>),
};

} // namespace Rows
