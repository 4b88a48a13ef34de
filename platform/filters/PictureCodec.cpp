#include "platform/filters/PictureCodec.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <QtEndian>

#include <algorithm>
#include <numeric>
#include <span>

namespace {

// Most films with an alpha are, and finding that takes a fraction of the time for looking at each colour.
template <class Value> bool IsOpaque(const AVFrame& frame, const AVPixFmtDescriptor& about)
{
    const AVComponentDescriptor& alpha = about.comp[about.nb_components - 1];
    const int step = alpha.step / int(sizeof(Value));
    const Value opaque = Value((1 << alpha.depth) - 1);
    for (int y = 0; y < frame.height; y++) {
        const auto* value = reinterpret_cast<const Value*>(
            frame.data[alpha.plane] + ptrdiff_t(frame.linesize[alpha.plane]) * y + alpha.offset);
        for (int x = 0; x < frame.width; x++, value += step) {
            if (*value != opaque)
                return false;
        }
    }
    return true;
}

template <class Value> void Darken(AVFrame& frame, const AVPixFmtDescriptor& about)
{
    const auto line = [&](const AVComponentDescriptor& part, int row) {
        return reinterpret_cast<Value*>(
            frame.data[part.plane] + ptrdiff_t(frame.linesize[part.plane]) * row + part.offset);
    };
    const bool isRgb = about.flags & AV_PIX_FMT_FLAG_RGB;
    const int colours = about.nb_components - 1;
    const AVComponentDescriptor& alpha = about.comp[colours];
    const int opaque = (1 << alpha.depth) - 1;
    const int alphaStep = alpha.step / int(sizeof(Value));
    for (int i = 0; i < colours; i++) {
        const AVComponentDescriptor& part = about.comp[i];
        const bool isChroma = i && !isRgb;
        const int acrossShift = isChroma ? about.log2_chroma_w : 0, downShift = isChroma ? about.log2_chroma_h : 0;
        const int lowest = isRgb || frame.color_range == AVCOL_RANGE_JPEG ? 0 : 16 << (part.depth - 8);
        const int64_t black = isChroma ? 1 << (part.depth - 1) : lowest;
        const int step = part.step / int(sizeof(Value));
        for (int y = 0; y < AV_CEIL_RSHIFT(frame.height, downShift); y++) {
            Value* value = line(part, y);
            const Value* opacity = line(alpha, y << downShift);
            for (int x = 0; x < AV_CEIL_RSHIFT(frame.width, acrossShift); x++, value += step) {
                const int64_t share = opacity[(x << acrossShift) * alphaStep];
                if (share != opaque)
                    *value = Value(black + ((*value - black) * share >> alpha.depth));
            }
        }
    }
}

// Behind what is transparent, drawing programs leave any colour; glows and shadows are solid without their alpha.
void LayOnBlack(AVFrame& frame)
{
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(AVPixelFormat(frame.format));
    constexpr auto others = AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_FLOAT | AV_PIX_FMT_FLAG_HWACCEL;
    if (!about || !(about->flags & AV_PIX_FMT_FLAG_ALPHA) || about->flags & others)
        return;
    const auto lay = [&]<class Value>(Value) {
        if (!IsOpaque<Value>(frame, *about) && av_frame_make_writable(&frame) >= 0)
            Darken<Value>(frame, *about);
    };
    if (about->comp[0].depth == 8)
        lay(uint8_t());
    else if (about->flags & AV_PIX_FMT_FLAG_BE)
        lay(quint16_be());
    else
        lay(quint16_le());
}

// Screen recorders leave the fourth byte empty in most others. Transparent parts of a GIF come white, as on a page.
bool HasUsableAlpha(AVCodecID codec)
{
    constexpr AVCodecID drawn[] = { AV_CODEC_ID_PRORES, AV_CODEC_ID_PNG, AV_CODEC_ID_APNG, AV_CODEC_ID_QTRLE,
        AV_CODEC_ID_CFHD };
    return std::ranges::find(drawn, codec) != std::end(drawn);
}

// Of one unit of a packet: a slice of a picture that no other needs, or what goes with it.
// https://www.itu.int/rec/T-REC-H.264 and https://www.itu.int/rec/T-REC-H.265, table 7-1
bool IsUnneeded(AVCodecID codec, uint8_t header)
{
    if (codec == AV_CODEC_ID_H264) {
        constexpr int lastSlice = 5, message = 6, delimiter = 9, filler = 12;
        const int kind = header & 0x1F;
        const bool isReference = header & 0x60;
        return kind <= lastSlice ? !isReference : kind == message || kind == delimiter || kind == filler;
    }
    constexpr int lastOrdinarySlice = 15, delimiter = 35, filler = 38; // messages may hold captions for the next one
    const int kind = header >> 1 & 0x3F;
    return kind <= lastOrdinarySlice ? kind % 2 == 0 : kind == delimiter || kind == filler;
}

// Units have their length before them, or else a start code.
bool IsUnneeded(const AVCodecContext& codec, const AVPacket& packet)
{
    if (codec.codec_id != AV_CODEC_ID_H264 && codec.codec_id != AV_CODEC_ID_HEVC)
        return false;
    const std::span extra(codec.extradata, size_t(codec.extradata_size));
    const size_t sizeAt = codec.codec_id == AV_CODEC_ID_H264 ? 4 : 21;
    const bool hasLengths = extra.size() > sizeAt && (extra[0] || extra[1] || extra[2] > 1);
    const uint8_t* at = packet.data;
    const uint8_t* const end = at + packet.size;
    if (hasLengths) {
        const int lengthSize = (extra[sizeAt] & 3) + 1;
        while (end - at > lengthSize) {
            const ptrdiff_t length = std::accumulate(
                at, at + lengthSize, ptrdiff_t(0), [](auto sum, uint8_t byte) { return sum << 8 | byte; });
            at += lengthSize;
            if (length < 1 || length > end - at || !IsUnneeded(codec.codec_id, *at))
                return false;
            at += length;
        }
        return packet.size > 0 && at == end;
    }
    constexpr uint8_t startCode[] = { 0, 0, 1 };
    bool isFound = false;
    while (end - (at = std::search(at, end, std::begin(startCode), std::end(startCode))) > std::ssize(startCode)) {
        at += std::size(startCode);
        if (!IsUnneeded(codec.codec_id, *at))
            return false;
        isFound = true;
    }
    return isFound;
}

} // namespace

bool LibavPictureCodec::Open(
    const AVCodecParameters& track, int threads, const std::function<void(AVCodecContext&)>& adjust)
{
    codec = OpenDecoder(track, threads, adjust);
    return codec != nullptr;
}

bool LibavPictureCodec::Send(const AVPacket* packet)
{
    // The decoder would leave it out too, but each packet takes a thread's turn there.
    if (packet && codec->skip_frame == AVDISCARD_NONREF && IsUnneeded(*codec, *packet))
        return true;
    if (packet)
        codec->pkt_timebase = packet->time_base;
    return avcodec_send_packet(codec.get(), packet) != AVERROR(EAGAIN); // what is broken is passed over
}

FramePtr LibavPictureCodec::Take()
{
    // At the end each thread still has a picture, and a good one may follow a broken one.
    constexpr int mostBroken = 100;
    FramePtr frame(av_frame_alloc());
    for (int i = 0; frame && i < mostBroken; i++) {
        const int result = avcodec_receive_frame(codec.get(), frame.get());
        if (result >= 0) {
            if (HasUsableAlpha(Id()))
                LayOnBlack(*frame);
            return frame;
        }
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF)
            break;
    }
    return nullptr;
}

int ThreadsFor(const MediaType& type, AVCodecID codec, bool canSeek)
{
    constexpr double least = 3, most = 16;
    constexpr double pixelsInTime = 60e6;  // that a thread of a slow processor decodes in a second
    constexpr double pixelsInSeek = 150e3; // of a picture, for each further thread; small ones are there at once
    const QSize size = PictureSizeOf(type);
    const double pixels = double(size.width()) * size.height();
    const Time frameTime = FrameTimeOf(type) > 0 ? FrameTimeOf(type) : second / 60;
    const double processors = av_cpu_count();
    double threads = least + pixels * second / double(frameTime) / pixelsInTime;
    const AVCodecDescriptor* about = avcodec_descriptor_get(codec);
    if (canSeek && about && !(about->props & AV_CODEC_PROP_INTRA_ONLY)) {
        // Pictures wait for parts of those before them, so more would only take memory.
        threads = std::max(threads, std::min(least + pixels / pixelsInSeek, processors * 3 / 4));
    }
    return int(std::min({ threads, processors + 1, most }));
}
