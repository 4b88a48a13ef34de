// What FFmpeg's versions name differently, from 5.1 to 9.0. Nothing else in the player knows its version.
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/frame.h>
}

#include <cstdint>
#include <span>

#if LIBAVUTIL_VERSION_INT < AV_VERSION_INT(58, 7, 100)

inline int64_t& DurationOf(AVFrame& frame) { return frame.pkt_duration; }

inline bool IsInterlaced(const AVFrame& frame) { return frame.interlaced_frame; }
inline bool IsTopFirst(const AVFrame& frame) { return frame.top_field_first; }
inline void SetFields(AVFrame& frame, bool isInterlaced, bool isTopFirst)
{
    frame.interlaced_frame = isInterlaced;
    frame.top_field_first = isTopFirst;
}

#else

inline int64_t& DurationOf(AVFrame& frame) { return frame.duration; }

inline bool IsInterlaced(const AVFrame& frame) { return frame.flags & AV_FRAME_FLAG_INTERLACED; }
inline bool IsTopFirst(const AVFrame& frame) { return frame.flags & AV_FRAME_FLAG_TOP_FIELD_FIRST; }
inline void SetFields(AVFrame& frame, bool isInterlaced, bool isTopFirst)
{
    frame.flags &= ~(AV_FRAME_FLAG_INTERLACED | AV_FRAME_FLAG_TOP_FIELD_FIRST);
    frame.flags |= (isInterlaced ? AV_FRAME_FLAG_INTERLACED : 0) | (isTopFirst ? AV_FRAME_FLAG_TOP_FIELD_FIRST : 0);
}

#endif

// What the container says of the whole stream, beside its packets.
inline std::span<const uint8_t> SideDataOf(const AVStream& stream, AVPacketSideDataType type)
{
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(60, 30, 100)
    size_t size = 0;
    const uint8_t* const data = av_stream_get_side_data(&stream, type, &size);
    return { data, data ? size : 0 };
#else
    const AVCodecParameters& codec = *stream.codecpar;
    const AVPacketSideData* const side = av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, type);
    return side ? std::span<const uint8_t>(side->data, side->size) : std::span<const uint8_t>();
#endif
}

// The same, for a stream that is written.
inline uint8_t* AddSideData(AVStream& stream, AVPacketSideDataType type, size_t size)
{
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(60, 30, 100)
    return av_stream_new_side_data(&stream, type, size);
#else
    AVCodecParameters& codec = *stream.codecpar;
    AVPacketSideData* const side =
        av_packet_side_data_new(&codec.coded_side_data, &codec.nb_coded_side_data, type, size, 0);
    return side ? side->data : nullptr;
#endif
}

// Where a Matroska film begins: with the first sound that is heard, or with what its encoder puts before that. The
// player's own parser does as libavformat, so that a film's times are the same whoever reads it.
constexpr bool matroskaBeginsBehindDelay = LIBAVFORMAT_VERSION_MAJOR >= 63;

// What avio_alloc_context hands to a function that writes.
#if LIBAVFORMAT_VERSION_MAJOR < 61
using WrittenByte = uint8_t;
#else
using WrittenByte = const uint8_t;
#endif

#ifndef AV_PROFILE_DTS
#define AV_PROFILE_DTS FF_PROFILE_DTS
#endif

// What an encoder takes; an empty list where it doesn't say.
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(61, 13, 100)

template <class Value, class IsEnd> std::span<const Value> ListUntil(const Value* first, IsEnd isEnd)
{
    const Value* end = first;
    while (end && !isEnd(*end))
        end++;
    return { first, end };
}

inline auto SampleFormatsOf(const AVCodec& codec)
{
    return ListUntil(codec.sample_fmts, [](AVSampleFormat format) { return format == AV_SAMPLE_FMT_NONE; });
}
inline auto SampleRatesOf(const AVCodec& codec)
{
    return ListUntil(codec.supported_samplerates, [](int rate) { return rate == 0; });
}
inline auto ChannelLayoutsOf(const AVCodec& codec)
{
    return ListUntil(codec.ch_layouts, [](const AVChannelLayout& layout) { return layout.nb_channels == 0; });
}

#else

template <class Value> std::span<const Value> Supported(const AVCodec& codec, AVCodecConfig what)
{
    const void* list = nullptr;
    int count = 0;
    if (avcodec_get_supported_config(nullptr, &codec, what, 0, &list, &count) < 0 || !list)
        return {};
    return { static_cast<const Value*>(list), size_t(count) };
}

inline auto SampleFormatsOf(const AVCodec& codec)
{
    return Supported<AVSampleFormat>(codec, AV_CODEC_CONFIG_SAMPLE_FORMAT);
}
inline auto SampleRatesOf(const AVCodec& codec) { return Supported<int>(codec, AV_CODEC_CONFIG_SAMPLE_RATE); }
inline auto ChannelLayoutsOf(const AVCodec& codec)
{
    return Supported<AVChannelLayout>(codec, AV_CODEC_CONFIG_CHANNEL_LAYOUT);
}

#endif
