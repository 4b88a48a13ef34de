// What both decoders do with a sample: make a packet of it, and know how the packet's times become stream time.
#pragma once

#include "platform/filters/Ffmpeg.h"

// Samples that the decoder leaves out at the start and the end of what it makes of this packet.
void CutSound(AVPacket& packet, int64_t atStart, int64_t atEnd);

// Sends sound to its decoder. Television with a language in each channel has AAC that doesn't say how many there are;
// libavcodec decodes it once it says stereo.
class SoundSender {
public:
    int Send(AVCodecContext& codec, const AVPacket* packet); // as avcodec_send_packet

private:
    bool areChannelsNamed = false; // by an element in an earlier frame
};

class PacketTimes {
public:
    // With all that the container said about it, when the machine's splitter sent it. `rate` is the stream's.
    PacketPtr Take(SampleRef sample, double rate);

    bool IsFramed() const { return isFramed; } // of the last one, as the next
    bool IsOvertaken() const { return isOvertaken; }
    AVRational Base() const { return base; }
    Time OnSegment(int64_t time) const { return av_rescale_q(time, base, graphTime) - zero; } // at normal speed
    std::optional<Time> StartOf(int64_t stamp) const // the same; nothing where FFmpeg knows none
    {
        return stamp == AV_NOPTS_VALUE ? std::nullopt : std::optional(OnSegment(stamp));
    }
    Time Length(int64_t duration) const { return av_rescale_q(duration, base, graphTime); }
    Time ToStream(Time onSegment) const { return Time(double(onSegment) / rate); }

private:
    AVRational base = graphTime;
    Time zero = 0;
    double rate = 1;
    bool isFramed = true;
    bool isOvertaken = false;
};

int AmrFrameSize(AVCodecID codec, uint8_t header); // with that first byte

// Finds the frames in the pieces of a stream. Each gets the time of the piece in which it was the first to begin.
class FrameFinder {
public:
    // Packets of a container may hold several frames, and FFmpeg 5.1 decodes only the first of them.
    static bool IsNeededFor(AVCodecID codec) { return codec == AV_CODEC_ID_AMR_NB || codec == AV_CODEC_ID_AMR_WB; }

    // The frames that are whole with this piece. Null: the stream has ended.
    std::vector<PacketPtr> Add(AVCodecID codec, const AVPacket* piece);
    void Reset()
    {
        parser.reset();
        marked.clear();
    }

private:
    ParserPtr parser;
    std::map<int64_t, PacketPtr> marked; // pieces with side data whose frame isn't whole yet, by their times
    CodecPtr notes; // a parser writes what it finds into a context, which a decoder's threads mustn't see
};
