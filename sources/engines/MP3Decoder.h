// Decodes the packets of a sound stream to packets of samples. Each has its time to the sample.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/MediaType.h"

#include <deque>
#include <optional>

class TMP3Decoder {
public:
    TMP3Decoder(const AVStream& stream, AVRational timeBase); // of the packets that it will get
    explicit operator bool() const { return codec != nullptr; }

    struct TFrame {
        PacketPtr Samples; // its times count samples
        std::shared_ptr<const std::vector<MediaType>> Types;
    };
    const std::vector<MediaType>& Types() const { return *first; } // as the container states them

    // What comes out for this packet; null: the last of it.
    void Decode(const AVPacket* packet, std::deque<TFrame>& to);

    // Anew after a seek. What lies before `from`, in their time, is decoded and left out.
    void Restart(Time from);
    void EndAt(std::optional<Time> end) { until = end; } // where the padding of the next packet begins, if it has any
    Time LeadIn() const { return leadIn; }               // so much earlier a decoder must begin, to be right by then

private:
    void Take(const AVFrame& frame, std::deque<TFrame>& to);
    int64_t FirstSampleOf(const AVFrame& frame) const;

    const int streamIndex;
    const AVRational timeBase;
    CodecPtr codec;
    Time leadIn = 0;
    std::shared_ptr<const std::vector<MediaType>> first;

    // The decoding thread.
    std::shared_ptr<const std::vector<MediaType>> types;
    std::optional<Time> from, until;
    std::optional<int64_t> nextSample; // nothing: the stream hasn't said where it is
    int sampleRate = 0;                // in which they are counted
};
