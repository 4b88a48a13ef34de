// codecs/audio/VorbisCodecAudio.h
// The wrapper of libvorbis. It encodes into packets; Ogg pages are the container's matter.
#pragma once

#include "codecs/encoders/AudioEncoder.h"

class TVorbisCodecAudio : public IAudioEncoder {
public:
    TVorbisCodecAudio();
    ~TVorbisCodecAudio() override;

    // Before it is opened.
    float Quality = 0.5f;          // -0.1 to 1; it decides where the bit rate is 0
    bool IsAverageBitRate = false; // the rate is kept to; else it only chooses a quality

    bool TakesRate(int sampleRate) const override;
    bool OpenEncoder(int sampleRate, int channels, int bitsPerSecond) override; // one or two channels
    ParametersPtr Parameters() const override;
    bool EncodeAudio(std::span<const int16_t> samples, TPackets& packets) override;
    bool Finish(TPackets& packets) override;

private:
    struct TState;
    bool Collect(TPackets& packets);

    std::unique_ptr<TState> state; // null: it isn't open
};
