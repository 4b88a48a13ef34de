// The wrapper of libvorbis. It decodes packets, and the Ogg pages that some AVI files hold; it encodes into packets,
// since pages are the container's matter. One object does one of the two.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"
#include "codecs/encoders/AudioEncoder.h"

class TVorbisCodecAudio : public TBaseAudioCodec, public IAudioEncoder {
public:
    bool Open(int codecId, const MediaType& type) override; // without headers in the type, they come in the stream
    QString LibraryName() const override { return "libvorbis"; }
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

    // Before the encoder is opened.
    float Quality = 0.5f;          // -0.1 to 1; it decides where the bit rate is 0
    bool IsAverageBitRate = false; // the rate is kept to; else it only chooses a quality

    bool TakesRate(int sampleRate) const override;
    bool OpenEncoder(int sampleRate, int channels, int bitsPerSecond) override; // one or two channels
    ParametersPtr Parameters() const override;
    bool EncodeAudio(std::span<const int16_t> samples, TPackets& packets) override;
    bool Finish(TPackets& packets) override;

private:
    struct TDecoding;
    struct TEncoding;
    bool Collect(TPackets& packets);

    // One of the two, once the codec is open.
    std::shared_ptr<TDecoding> decoding;
    std::shared_ptr<TEncoding> encoding;
};
