// codecs/encoders/LibAVAudioEncoder.h
// Sound encoded by libavcodec: the encoding halves of its wrapper and of the AAC wrapper.
#pragma once

#include "codecs/encoders/AudioEncoder.h"

class TLibAVAudioEncoder : public IAudioEncoder {
public:
    explicit TLibAVAudioEncoder(AVCodecID codec);

    bool TakesRate(int sampleRate) const override;
    bool OpenEncoder(int sampleRate, int channels, int bitsPerSecond) override;
    ParametersPtr Parameters() const override;
    bool EncodeAudio(std::span<const int16_t> samples, TPackets& packets) override;
    bool Finish(TPackets& packets) override;

private:
    bool EncodeBlock(std::span<const int16_t> samples, TPackets& packets);

    const AVCodec* const codec;
    CodecPtr context;
    std::vector<int16_t> waiting; // less than a block
    int64_t framesGiven = 0;
};

// AAC of low complexity. Its packets are raw: the parameters hold what a decoder or an ADTS header needs.
class TAacEncoder : public TLibAVAudioEncoder {
public:
    TAacEncoder()
        : TLibAVAudioEncoder(AV_CODEC_ID_AAC)
    {
    }
};
