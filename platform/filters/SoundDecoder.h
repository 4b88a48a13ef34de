// Decodes any sound codec that libavcodec knows to interleaved samples. All channels keep their order.
#pragma once

#include "platform/filters/Packets.h"
#include "platform/filters/SoundTimeLine.h"
#include "platform/graph/TransformFilter.h"

inline constexpr Guid CLSID_MachineSoundDecoder = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E12}"_guid;

class SoundDecoder : public TransformFilter {
public:
    SoundDecoder();
    Guid ClassId() const override { return CLSID_MachineSoundDecoder; }

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override;
    Result SetInputType(const MediaType& type) override;
    void Disconnected(Pin& pin) override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Reset() override;

private:
    Result Decode(const AVPacket* packet); // null: what is left, as the next
    Result DecodePiece(const AVPacket* piece);
    Result Deliver(const AVFrame& frame);

    // Streaming thread, or with the stream stopped.
    CodecPtr codec;
    SoundSender sender;
    PacketTimes times;
    FrameFinder frames;
    SoundTimeLine line { *this };
};
