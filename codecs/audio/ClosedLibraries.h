// Wrappers whose own libraries are closed and don't exist for this machine. libavcodec has their codecs.
#pragma once

#include "codecs/audio/LibAVCodecAudio.h"

template <int... numbers> class TClosedCodecAudio : public TLibAVCodecAudio {
public:
    bool Open(int codecId, const MediaType& type) override
    {
        return ((codecId == numbers) || ...) && TLibAVCodecAudio::Open(codecId, type);
    }
};

class TRealAACCodec : public TClosedCodecAudio<audioAac> { };
class TWMA9CodecAudio : public TClosedCodecAudio<audioWma1, audioWma2> { };
class TQTAudioCodec : public TClosedCodecAudio<audioQDesign, audioQcelp, audioAlac> { };
class TQSCLAudioCodec : public TClosedCodecAudio<audioQcelp> { };
class TEVRCAudioCodec : public TClosedCodecAudio<audioEvrc> { };
