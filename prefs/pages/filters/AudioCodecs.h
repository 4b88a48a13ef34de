// prefs/pages/filters/AudioCodecs.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow audioCodecs[] = {
    Note("DecodersNote", "각 형식을 먼저 맡을 디코더입니다."),
    Choice("ExtCodecMP3Audio", "MP3", Filters<Mp3Audio, 0, 2>).WhenReopened(),
    Choice("ExtCodecMPEG1Audio", "MPEG-1", Filters<Mpeg1Audio, 0, 3>).WhenReopened(),
    Choice("ExtCodecMPEG2Audio", "MPEG-2", Filters<Mpeg2Audio, 0, 2>).WhenReopened(),
    Choice("ExtCodecAC3", "AC-3", Filters<Ac3Audio, 0, 2>).WhenReopened(),
    Choice("ExtCodecDTS", "DTS", Filters<DtsAudio, 0, 2>).WhenReopened(),
    Choice("ExtCodecLPCM", "LPCM", Filters<LpcmAudio, 0, 2>).WhenReopened(),
    Choice("ExtAACSound", "AAC", Filters<AacAudio, 0, 2>).WhenReopened(),
    Choice("ExtVorbisSound", "Vorbis", Filters<VorbisAudio, 0, 2>).WhenReopened(),
};

} // namespace Rows
