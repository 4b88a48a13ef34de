// codecs/audio/FAADCodecAudio.h
// The wrapper for AAC. It encodes at low complexity, through libavcodec. Its packets are raw: the parameters hold what
// a decoder or an ADTS header needs.
#pragma once

#include "codecs/audio/LibAVCodecAudio.h"

class TFAADCodecAudio : public TLibAVCodecAudio {
public:
    TFAADCodecAudio()
        : TLibAVCodecAudio(AV_CODEC_ID_AAC)
    {
    }
};
