// codecs/audio/LibAVCodecAudio.h
// The wrapper of libavcodec for sound. It encodes with any of the library's encoders.
#pragma once

#include "codecs/encoders/AudioEncoder.h"

class TLibAVCodecAudio : public IAudioEncoder {
public:
    explicit TLibAVCodecAudio(AVCodecID codec);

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
