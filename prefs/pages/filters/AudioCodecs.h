// prefs/pages/filters/AudioCodecs.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow audioCodecs[] = {
    Note("DecodersNote", "이 컴퓨터에서 각 형식을 맡는 디코더입니다."),
    Choice("ExtCodecMP3Audio", "MP3", Decoders<Mp3Audio, 2>),
    Choice("ExtCodecMPEG1Audio", "MPEG-1", Decoders<Mpeg1Audio, 3>),
    Choice("ExtCodecMPEG2Audio", "MPEG-2", Decoders<Mpeg2Audio, 2>),
    Choice("ExtCodecAC3", "AC-3", Decoders<Ac3Audio, 2>),
    Choice("ExtCodecDTS", "DTS", Decoders<DtsAudio, 2>),
    Choice("ExtCodecLPCM", "LPCM", Decoders<LpcmAudio, 2>),
    Choice("ExtAACSound", "AAC", Decoders<AacAudio, 2>),
    Choice("ExtVorbisSound", "Vorbis", Decoders<VorbisAudio, 2>),
};

} // namespace Rows
