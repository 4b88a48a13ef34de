// The wrapper of libavcodec for sound. It decodes all that the player has a number for, and encodes with any of the
// library's encoders. One object does one of the two.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"
#include "codecs/encoders/AudioEncoder.h"
#include "platform/filters/Packets.h"

class TLibAVCodecAudio : public TBaseAudioCodec, public IAudioEncoder {
public:
    explicit TLibAVCodecAudio(AVCodecID encoder = AV_CODEC_ID_NONE);

    bool Open(int codecId, const MediaType& type) override;
    QString LibraryName() const override { return "libavcodec"; }
    bool Decode(const AVPacket* packet, ISoundSink& sink) override;
    void Flush() override;

    uint32_t Speakers = 0; // before the encoder is opened: the mask of its channels; 0: the usual one

    bool TakesRate(int sampleRate) const override;
    bool OpenEncoder(int sampleRate, int channels, int bitsPerSecond) override;
    ParametersPtr Parameters() const override;
    bool EncodeAudio(std::span<const int16_t> samples, TPackets& packets) override;
    bool Finish(TPackets& packets) override;

protected:
    bool OpenTrack(const AVCodecParameters& track); // for who knows more of the stream than its type says

private:
    void Give(ISoundSink& sink);
    bool EncodeBlock(std::span<const int16_t> samples, TPackets& packets);

    CodecPtr context;

    // Decoding.
    SoundSender sender;
    FramePtr frame;
    std::vector<std::byte> samples;

    // Encoding.
    const AVCodec* const codec;
    std::vector<int16_t> waiting; // less than a block
    int64_t framesGiven = 0;
};
