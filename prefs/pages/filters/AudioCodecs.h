#pragma once

#include "codecs/filters/AudioCodecOptions.h"
#include "prefs/pages/filters/DecoderRow.h"

namespace Rows {

// clang-format off
inline constexpr TPageRow audioCodecs[] = {
    Note("DecodersNote", "각 형식을 먼저 맡을 디코더입니다."),
    Decoder("ExtCodecMP3Audio",   "MP3",    Filters<Mp3Audio, 0, 2>,    Yield<&TGraphOptions::ExtCodecMP3Audio, &TAudioCodecOptions::CodecMPG3>),
    Decoder("ExtCodecMPEG1Audio", "MPEG-1", Filters<Mpeg1Audio, 0, 3>,  Yield<&TGraphOptions::ExtCodecMPEG1Audio, &TAudioCodecOptions::CodecMPG2>),
    Decoder("ExtCodecMPEG2Audio", "MPEG-2", Filters<Mpeg2Audio, 0, 2>,  Yield<&TGraphOptions::ExtCodecMPEG2Audio, &TAudioCodecOptions::CodecMPG2>),
    Decoder("ExtCodecAC3",        "AC-3",   Filters<Ac3Audio, 0, 2>,    Yield<&TGraphOptions::ExtCodecAC3, &TAudioCodecOptions::CodecA52>),
    Decoder("ExtCodecDTS",        "DTS",    Filters<DtsAudio, 0, 2>,    Yield<&TGraphOptions::ExtCodecDTS, &TAudioCodecOptions::CodecDTS>),
    Decoder("ExtCodecLPCM",       "LPCM",   Filters<LpcmAudio, 0, 2>,   Yield<&TGraphOptions::ExtCodecLPCM, &TAudioCodecOptions::CodecMPEG2LPCM>),
    Decoder("ExtAACSound",        "AAC",    Filters<AacAudio, 0, 2>,    Yield<&TGraphOptions::ExtAACSound, &TAudioCodecOptions::CodecAAC>),
    Decoder("ExtVorbisSound",     "Vorbis", Filters<VorbisAudio, 0, 2>, Yield<&TGraphOptions::ExtVorbisSound, &TAudioCodecOptions::CodecOggVorbis>),
};
// clang-format on

} // namespace Rows
