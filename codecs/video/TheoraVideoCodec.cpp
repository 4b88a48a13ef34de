/*
 * Decodes Theora through libtheora's older interface. The decoder can start only after three
 * headers in order; Open looks for them in the track's extra data, which comes in two packings,
 * and otherwise Send picks them from the stream. After that Send decodes one packet at a time,
 * Picture copies the visible part out of the library's planes, and the result waits in a single
 * place until Take.
 */
#include "codecs/video/TheoraVideoCodec.h"

#if __has_include(<theora/theora.h>)
#include "codecs/video/FrameStore.h"
#include "filterbase/CodecModule.h"
#include "filterbase/frames/PlaneRows.h"

#include <theora/theora.h>

#include <QtEndian>

namespace {

// Each pointer takes its type from the header and its address from the loaded library, by name.
struct TLibrary : TCodecEntries {
    TLibrary()
        : TCodecEntries(TCodecLibrary::Theora)
    {
    }
#define ENTRY(name) decltype(&::theora_##name) name = Entry("theora_" #name)
    ENTRY(info_init);
    ENTRY(info_clear);
    ENTRY(comment_init);
    ENTRY(comment_clear);
    ENTRY(decode_header);
    ENTRY(decode_init);
    ENTRY(decode_packetin);
    ENTRY(decode_YUVout);
    ENTRY(clear);
#undef ENTRY
};

using TBytes = std::span<const uint8_t>;

// The top bit of the first byte is set in headers and clear in pictures.
bool IsHeader(TBytes packet) { return !packet.empty() && (packet[0] & 0x80); }

// Each with its length in two bytes, most significant first.
std::vector<TBytes> HeadersWithLengths(TBytes bytes)
{
    std::vector<TBytes> headers;
    while (bytes.size() > 2) {
        const size_t length = qFromBigEndian<uint16_t>(bytes.data());
        // Bytes 0 and 42 announce a header of 42 bytes. A length beyond the end stops the list,
        // but the headers before it are kept.
        if (length > bytes.size() - 2)
            break;
        headers.push_back(bytes.subspan(2, length));
        bytes = bytes.subspan(2 + length);
    }
    return headers;
}

// The number of headers less one, the lengths of all but the last in pieces of 255, and the headers.
std::vector<TBytes> LacedHeaders(TBytes bytes)
{
    std::vector<size_t> lengths;
    size_t at = 1;
    // Needs at least one byte, which HeadersOf makes sure of. A piece of 255 means that another
    // follows: 255 and 45 make 300, while a length of exactly 255 is written as 255 and 0.
    for (int i = 0; i < bytes[0]; i++) {
        size_t length = 0;
        uint8_t piece = 255;
        while (piece == 255 && at < bytes.size())
            length += piece = bytes[at++];
        lengths.push_back(length);
    }
    std::vector<TBytes> headers;
    bytes = bytes.subspan(std::min(at, bytes.size()));
    for (const size_t length : lengths) {
        // Lengths that don't fit discredit the whole table, so none is returned; Open then expects
        // the headers in the stream.
        if (length > bytes.size())
            return {};
        headers.push_back(bytes.first(length));
        bytes = bytes.subspan(length);
    }
    headers.push_back(bytes);
    return headers;
}

std::vector<TBytes> HeadersOf(TBytes extra)
{
    constexpr uint8_t isLaced = 2;
    // A first byte of 2 is the count of three headers less one. In the other form it is the high
    // byte of the first length, which is 0 for so short a header.
    return extra.empty()      ? std::vector<TBytes>()
        : extra[0] == isLaced ? LacedHeaders(extra)
                              : HeadersWithLengths(extra);
}

AVPixelFormat LayoutOf(const theora_info& info)
{
    return info.pixelformat == OC_PF_444 ? AV_PIX_FMT_YUV444P
        : info.pixelformat == OC_PF_422  ? AV_PIX_FMT_YUV422P
                                         : AV_PIX_FMT_YUV420P;
}

} // namespace

struct TTheoraVideoCodec::TState {
    TState()
    {
        if (!Library.IsComplete())
            return;
        Library.info_init(&Info);
        Library.comment_init(&Comment);
    }
    ~TState()
    {
        // The decoder goes before the info it was set up with, and only if it was set up at all.
        if (IsDecoding)
            Library.clear(&Decoder);
        if (!Library.IsComplete())
            return;
        Library.comment_clear(&Comment);
        Library.info_clear(&Info);
    }

    // The packet only points to the bytes, which must stay until the library has read them.
    // Headers and pictures share one running number.
    ogg_packet Wrap(TBytes bytes)
    {
        ogg_packet packet {};
        packet.packet = const_cast<uint8_t*>(bytes.data()); // which is only read
        packet.bytes = long(bytes.size());
        packet.b_o_s = bytes.size() > 0 && bytes[0] == 0x80; // the first header
        packet.packetno = number++;
        return packet;
    }

    void TakeHeader(TBytes header)
    {
        ogg_packet packet = Wrap(header);
        // A refused header isn't counted; the third good one starts the decoder. Once it runs,
        // headers repeated in the stream are passed over.
        if (!IsDecoding && Library.decode_header(&Info, &Comment, &packet) == 0 && ++headers == 3)
            IsDecoding = Library.decode_init(&Decoder, &Info) == 0;
    }

    FramePtr Picture();

    TLibrary Library;
    theora_info Info {};
    theora_comment Comment {};
    theora_state Decoder {};
    TFrameStore Store;
    // Tells that Decoder is set up; without it no picture packet may be passed on.
    bool IsDecoding = false;

private:
    int headers = 0;
    int64_t number = 0;
};

FramePtr TTheoraVideoCodec::TState::Picture()
{
    yuv_buffer planes {};
    // The planes remain the library's memory, so they are copied before the next packet.
    if (Library.decode_YUVout(&Decoder, &planes) != 0)
        return nullptr;
    const AVPixelFormat layout = LayoutOf(Info);
    // The size to be shown. The planes hold whole blocks of 16: 1080 rows are cut out of 1088.
    FramePtr frame = Store.Make(layout, QSize(int(Info.frame_width), int(Info.frame_height)));
    if (!frame)
        return nullptr;
    const auto* about = av_pix_fmt_desc_get(layout);
    const struct {
        const uint8_t* Rows;
        int Stride, Width, Height;
    } from[] = { { planes.y, planes.y_stride, planes.y_width, planes.y_height },
        { planes.u, planes.uv_stride, planes.uv_width, planes.uv_height },
        { planes.v, planes.uv_stride, planes.uv_width, planes.uv_height } };
    for (int i = 0; i < 3; i++) {
        const int narrow = i ? about->log2_chroma_w : 0, low = i ? about->log2_chroma_h : 0;
        // The offsets count luma pixels: 8 across is column 4 in halved chroma.
        const int x = int(Info.offset_x) >> narrow, y = int(Info.offset_y) >> low;
        // A width of 853 has 427 halved columns; the second limit keeps the copy within the
        // library's plane.
        const int width = std::min(AV_CEIL_RSHIFT(frame->width, narrow), from[i].Width - x);
        const int height = std::min(AV_CEIL_RSHIFT(frame->height, low), from[i].Height - y);
        CopyPlane(frame->data[i], frame->linesize[i], from[i].Rows + x + ptrdiff_t(from[i].Stride) * y, from[i].Stride,
            width, height);
    }
    frame->sample_aspect_ratio = { int(Info.aspect_numerator), int(Info.aspect_denominator) };
    // Both colour spaces that Theora can name share this matrix.
    if (Info.colorspace != OC_CS_UNSPECIFIED)
        frame->colorspace = AVCOL_SPC_BT470BG;
    return frame;
}

// ---- the wrapper ----------------------------------------------------------------------------------

TTheoraVideoCodec::TTheoraVideoCodec() = default;
TTheoraVideoCodec::~TTheoraVideoCodec() = default;

bool TTheoraVideoCodec::Open(const TVideoStream& stream)
{
    if (stream.CodecId != videoTheora)
        return false;
    state = std::make_unique<TState>();
    if (!state->Library.IsComplete())
        return false;
    const AVCodecParameters& track = stream.Track;
    const auto headers = HeadersOf({ track.extradata, size_t(std::max(track.extradata_size, 0)) });
    // The order counts, as the library refuses a header that comes before its turn.
    for (const TBytes& header : headers)
        state->TakeHeader(header);
    return state->IsDecoding || headers.empty(); // else they are in the stream
}

bool TTheoraVideoCodec::Send(const AVPacket* packet)
{
    // Nothing is held back: a packet's picture is there at once.
    if (!packet)
        return true;
    const TBytes bytes(packet->data, size_t(packet->size));
    if (IsHeader(bytes)) {
        state->TakeHeader(bytes);
        return true;
    }
    ogg_packet wrapped = state->Wrap(bytes);
    // Packets before the headers, and damaged ones, are dropped without failing, so that the
    // stream goes on.
    if (!state->IsDecoding || state->Library.decode_packetin(&state->Decoder, &wrapped) != 0)
        return true;
    // Replaces a picture not yet taken, so Take belongs between two calls.
    ready = state->Picture();
    if (ready) {
        ready->pts = ready->best_effort_timestamp = packet->pts == AV_NOPTS_VALUE ? packet->dts : packet->pts;
        DurationOf(*ready) = packet->duration;
        // In a picture packet this bit is clear for key frames. An empty packet stands for the
        // last picture again and so isn't one.
        const bool isKeyFrame = !bytes.empty() && !(bytes[0] & 0x40);
        ready->pict_type = isKeyFrame ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_P;
    }
    return true;
}

#else // the library was missing when the player was built

struct TTheoraVideoCodec::TState { };

TTheoraVideoCodec::TTheoraVideoCodec() = default;
TTheoraVideoCodec::~TTheoraVideoCodec() = default;
bool TTheoraVideoCodec::Open(const TVideoStream&) { return false; }
bool TTheoraVideoCodec::Send(const AVPacket*) { return false; }

#endif
