// FFmpeg's objects with owners.
#pragma once

#include "platform/filters/FfmpegVersions.h"
#include "platform/graph/Sample.h"

#include <QString>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/cpu.h>
#include <libavutil/frame.h>
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <memory>

template <auto free> struct FfmpegFree {
    template <class Any> void operator()(Any* object) const { free(&object); }
};
template <auto free> struct FfmpegFreePlain {
    template <class Any> void operator()(Any* object) const { free(object); }
};

using PacketPtr = std::unique_ptr<AVPacket, FfmpegFree<av_packet_free>>;
using FramePtr = std::unique_ptr<AVFrame, FfmpegFree<av_frame_free>>;
using CodecPtr = std::unique_ptr<AVCodecContext, FfmpegFree<avcodec_free_context>>;
using ParametersPtr = std::unique_ptr<AVCodecParameters, FfmpegFree<avcodec_parameters_free>>;
using ParserPtr = std::unique_ptr<AVCodecParserContext, FfmpegFreePlain<av_parser_close>>;
using ScalerPtr = std::unique_ptr<SwsContext, FfmpegFreePlain<sws_freeContext>>;

constexpr AVRational graphTime { 1, 10'000'000 };

// A packet as the container gave it, and how its times become stream time.
struct PacketSource : SampleSource {
    PacketPtr packet;
    AVRational timeBase { 1, 1 };
    Time zero = 0; // on the container's time line: where stream time is 0
    double rate = 1;
    bool isFramed = true;     // else a piece of a stream of bytes, cut anywhere
    bool isOvertaken = false; // the decoder is far behind, and a later key frame is due
};

// A decoded picture in the decoder's own memory.
struct FrameSource : SampleSource {
    FramePtr frame;
};
