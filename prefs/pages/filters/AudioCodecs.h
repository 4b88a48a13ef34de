// prefs/pages/filters/AudioCodecs.h
#pragma once

#include "prefs/Effects.h"

namespace Rows {

inline constexpr TPageRow audioCodecs[] = {
    Choice("ExtCodecMP3Audio", "MP3", Filters<Mp3Audio, 1, 2>).WhenReopened().Else(2),
    Choice("ExtCodecMPEG1Audio", "MPEG-1", Filters<Mpeg1Audio, 1, 3>).WhenReopened().Else(3),
    Choice("ExtCodecMPEG2Audio", "MPEG-2", Filters<Mpeg2Audio, 0, 2>).WhenReopened(),
    Choice("ExtCodecAC3", "AC-3", Filters<Ac3Audio, 0, 2>).WhenReopened(),
    Choice("ExtCodecDTS", "DTS", Filters<DtsAudio, 0, 2>).WhenReopened(),
    Choice("ExtCodecLPCM", "LPCM", Filters<LpcmAudio, 0, 2>).WhenReopened(),
    Choice("ExtAACSound", "AAC", Filters<AacAudio, 0, 2>).WhenReopened(),
    Choice("ExtVorbisSound", "Vorbis", Filters<VorbisAudio, 0, 2>).WhenReopened(),
};

} // namespace Rows
