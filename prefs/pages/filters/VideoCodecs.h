#pragma once

#include "codecs/filters/VideoCodecOptions.h"
#include "prefs/pages/filters/DecoderRow.h"

namespace Rows {

// clang-format off
inline constexpr TPageRow videoCodecs[] = {
    Note("DecodersNote", "각 형식을 먼저 맡을 디코더입니다."),
    Decoder("ExtCodecMPEG1Video", "MPEG-1",         Filters<Mpeg1Video, 0, 2>, Yield<&TGraphOptions::ExtCodecMPEG1Video, &TVideoCodecOptions::CodecMPEG1>),
    Decoder("ExtCodecMPEG2Video", "MPEG-2",         Filters<Mpeg2Video, 0, 1>, Yield<&TGraphOptions::ExtCodecMPEG2Video, &TVideoCodecOptions::CodecMPEG2>),
    Decoder("ExtXvidVideo",       "Xvid",           Filters<XvidVideo, 0, 1>,  Yield<&TGraphOptions::ExtXvidVideo, &TVideoCodecOptions::CodecXVID>),
    Decoder("ExtDivX3Video",      "DivX 3",         Filters<DivX3Video, 0, 1>, Yield<&TGraphOptions::ExtDivX3Video, &TVideoCodecOptions::CodecDivX3>),
    Decoder("ExtDivX4Video",      "DivX 4, MPEG-4", Filters<DivX4Video, 0, 1>, Yield<&TGraphOptions::ExtDivX4Video, &TVideoCodecOptions::CodecDivX4>),
    Decoder("ExtDivX5Video",      "DivX 5",         Filters<DivX5Video, 0, 1>, Yield<&TGraphOptions::ExtDivX5Video, &TVideoCodecOptions::CodecDivX5>),
    Decoder("ExtH264Video",       "H.264",          Filters<H264Video, 0, 1>,  Yield<&TGraphOptions::ExtH264Video, &TVideoCodecOptions::CodecH264>),
    Decoder("ExtAVC1Video",       "H.264 (AVC1)",   Filters<Avc1Video, 0, 1>,  Yield<&TGraphOptions::ExtAVC1Video, &TVideoCodecOptions::CodecAVC1>),
    Decoder("ExtWVC1Video",       "VC-1",           Filters<Vc1Video, 0, 1>,   Yield<&TGraphOptions::ExtWVC1Video, &TVideoCodecOptions::CodecWVC1>),
};
// clang-format on

} // namespace Rows
