/*
 * Feeds packets to libmpeg2 and turns the pictures it shows into frames. Send tags the bytes with
 * their time and calls Parse, which steps the library from state to state: Begin decides at a
 * picture's header whether it is decoded, and Output copies a shown picture into the Ready queue,
 * from which Take serves. All of them read the library's Info, whose contents change with each
 * step, so what is needed must be copied before the next one. Built without the library's header,
 * the class refuses each stream.
 */
#include "codecs/video/LibMP2Codec.h"

#if __has_include(<mpeg2dec/mpeg2.h>)
#include "codecs/video/CaptionPairs.h"
#include "codecs/video/FrameStore.h"
#include "filterbase/CodecModule.h"
#include "filterbase/frames/PlaneRows.h"

extern "C" {
#include <mpeg2dec/mpeg2.h>
}

#include <cstring>
#include <deque>
#include <map>

namespace {

// Each entry has the type of the header's declaration and is looked up by name, so calls are
// checked as if the library were linked.
struct TLibrary : TCodecEntries {
    TLibrary()
        : TCodecEntries(TCodecLibrary::Mpeg2)
    {
    }
#define ENTRY(name) decltype(&::mpeg2_##name) name = Entry("mpeg2_" #name)
    ENTRY(init);
    ENTRY(info);
    ENTRY(close);
    ENTRY(buffer);
    ENTRY(parse);
    ENTRY(reset);
    ENTRY(skip);
    ENTRY(tag_picture);
#undef ENTRY
};

bool IsHeader(mpeg2_state_t found) // which may have brought user data
{
    return found == STATE_SEQUENCE || found == STATE_SEQUENCE_REPEATED || found == STATE_SEQUENCE_MODIFIED
        || found == STATE_GOP || found == STATE_PICTURE || found == STATE_PICTURE_2ND;
}

// Told by the size of the chroma planes: for 720 x 576, chroma of 360 x 576 is 4:2:2 and 360 x 288
// is 4:2:0.
AVPixelFormat LayoutOf(const mpeg2_sequence_t& sequence)
{
    if (sequence.chroma_width == sequence.width)
        return AV_PIX_FMT_YUV444P;
    return sequence.chroma_height == sequence.height ? AV_PIX_FMT_YUV422P : AV_PIX_FMT_YUV420P;
}

// Both fields show the same moment, so there is nothing to blend. Few films say so once for all their pictures.
bool IsProgressive(const mpeg2_sequence_t& sequence, const mpeg2_picture_t& picture)
{
    return (sequence.flags & SEQ_FLAG_PROGRESSIVE_SEQUENCE) || (picture.flags & PIC_FLAG_PROGRESSIVE_FRAME);
}

int TypeOf(const mpeg2_picture_t& picture) { return int(picture.flags & PIC_MASK_CODING_TYPE); }

// Every other row becomes the mean of its neighbours.
void RebuildField(uint8_t* plane, ptrdiff_t stride, int width, int height, int first)
{
    // `first` must be at least 1, as the row above is read. The neighbours belong to the other
    // field and stay unchanged, so this works in place. A last row without one below takes the row
    // above twice; 10 and 13 give 12, as halves round up.
    for (int y = first; y < height; y += 2) {
        uint8_t* const row = plane + stride * y;
        const uint8_t *above = row - stride, *below = y + 1 < height ? row + stride : above;
        for (int x = 0; x < width; x++)
            row[x] = uint8_t((above[x] + below[x] + 1) / 2);
    }
}

} // namespace

struct TLibMP2Codec::TState {
    explicit TState(const TVideoStream& stream)
        : Id(stream.Track.codec_id)
        , Options(stream.Options)
    {
        // On failure Decoder stays null, which Open reports and the destructor heeds.
        if (!Library.IsComplete() || !(Decoder = Library.init()))
            return;
        Info = Library.info(Decoder);
        // The headers may stand in front of the stream alone.
        if (stream.Track.extradata_size > 0)
            Parse({ stream.Track.extradata, size_t(stream.Track.extradata_size) });
    }
    ~TState()
    {
        if (Decoder)
            Library.close(Decoder);
    }

    void Parse(std::span<const uint8_t> bytes);
    void Begin(const mpeg2_picture_t& picture);
    void Output();
    TDeinterlace ModeFor(const mpeg2_picture_t& picture);
    void CopyPicture(AVFrame& to, TDeinterlace mode, bool isTopFirst) const;

    TLibrary Library;
    const AVCodecID Id;
    // A reference: ModeFor reads it for each picture, so the options must outlive this state.
    const TDecoderOptions& Options;
    mpeg2dec_t* Decoder = nullptr;
    const mpeg2_info_t* Info = nullptr;
    TFrameStore Store;
    std::deque<FramePtr> Ready;
    // The unit of the latest packet's times, in which Output gives durations.
    AVRational TimeBase = graphTime;
    int64_t PacketDts = AV_NOPTS_VALUE; // until a picture has begun in the packet
    int64_t PictureDts = AV_NOPTS_VALUE;
    bool LeavesOut = false;

    int References = 0; // since the last flush; a picture between two needs both
    bool IsPulldown = false;
    bool HadRepeat = false;

    // The captions as they come, and those of the picture in each buffer.
    QByteArray Captions;
    // Pictures are decoded in another order than they are shown, so captions wait under the buffer
    // of their picture until that is shown.
    std::map<const mpeg2_fbuf_t*, QByteArray> CaptionsOf;
};

// ---- the stream -----------------------------------------------------------------------------------

void TLibMP2Codec::TState::Parse(std::span<const uint8_t> bytes)
{
    // The sixth fault in one call gives up the rest of the bytes, so that a damaged packet can't
    // hold up the player for long.
    constexpr int mostFaults = 5;
    auto* const data = const_cast<uint8_t*>(bytes.data()); // which it only reads
    Library.buffer(Decoder, data, data + bytes.size());
    int faults = 0;
    while (faults <= mostFaults) {
        const mpeg2_state_t found = Library.parse(Decoder);
        // The library has used up the bytes and wants more.
        if (found == STATE_BUFFER)
            return;
        if (IsHeader(found) && Info->user_data && Info->user_data_len)
            Captions += CaptionPairsOf({ Info->user_data, Info->user_data_len });
        // The second field of a picture has a state of its own and doesn't come here, so it
        // neither takes a time nor counts as another reference.
        if (found == STATE_PICTURE && Info->current_picture)
            Begin(*Info->current_picture);
        // These are the states in which a picture may be ready to be shown.
        if (found == STATE_SLICE || found == STATE_END || found == STATE_INVALID_END)
            Output();
        faults += found == STATE_INVALID || found == STATE_INVALID_END;
    }
}

void TLibMP2Codec::TState::Begin(const mpeg2_picture_t& picture)
{
    // The first picture to begin in a packet takes its time; a second one in the same packet finds
    // none.
    PictureDts = std::exchange(PacketDts, AV_NOPTS_VALUE);
    const bool isBetween = TypeOf(picture) == PIC_FLAG_CODING_TYPE_B;
    const bool isClosed = Info->gop && (Info->gop->flags & GOP_FLAG_CLOSED_GOP);
    const bool isWhole = isBetween ? References > 1 || (References == 1 && isClosed)
                                   : References > 0 || TypeOf(picture) == PIC_FLAG_CODING_TYPE_I;
    // Must be set at the header, before the slices are parsed. It is set for each picture, which
    // also ends an earlier skip.
    Library.skip(Decoder, !isWhole || (isBetween && LeavesOut));
    References += isWhole && !isBetween;
}

void TLibMP2Codec::TState::Output()
{
    // Stands before the return below, because the picture just decoded may have captions while
    // there is none to show yet.
    if (Info->current_fbuf && !Captions.isEmpty())
        CaptionsOf[Info->current_fbuf] += std::exchange(Captions, {});
    const auto* picture = Info->display_picture;
    const auto* sequence = Info->sequence;
    // At the start a reference picture is held back, so nothing is shown; skipped pictures have no
    // content worth copying.
    if (!picture || !sequence || !Info->display_fbuf || !Info->display_fbuf->buf[0] || (picture->flags & PIC_FLAG_SKIP))
        return;
    const QSize size(int(sequence->picture_width), int(sequence->picture_height));
    // The library's rows are as far apart as the coded width, a multiple of 16: a picture 700 wide
    // has rows of 704. With the same stride in the frame, CopyPicture needs only one for both
    // sides.
    FramePtr frame = Store.Make(LayoutOf(*sequence), size, int(sequence->width));
    if (!frame)
        return;

    const TDeinterlace mode = ModeFor(*picture);
    const bool isTopFirst = picture->flags & PIC_FLAG_TOP_FIELD_FIRST;
    CopyPicture(*frame, mode, isTopFirst);
    // Only woven rows still hold two moments; after blending or rebuilding, the frame counts as
    // progressive.
    SetFields(*frame, mode == Weave && !IsProgressive(*sequence, *picture), isTopFirst);
    // Both libraries number I, P and B as 1, 2 and 3.
    frame->pict_type = AVPictureType(TypeOf(*picture));
    frame->sample_aspect_ratio = { int(sequence->pixel_width), int(sequence->pixel_height) };
    if (sequence->flags & SEQ_FLAG_COLOUR_DESCRIPTION)
        frame->colorspace = AVColorSpace(sequence->matrix_coefficients); // the standards share their numbers
    frame->color_range = AVCOL_RANGE_MPEG;

    const bool hasTag = picture->flags & PIC_FLAG_TAGS;
    // Where the container only knows when pictures are decoded (AVI), one is shown when the decoder gives it.
    const int64_t given = std::exchange(PictureDts, AV_NOPTS_VALUE);
    // Joins the halves that Send split: tags 1 and 5 give 2^32 + 5.
    frame->pts = hasTag ? int64_t(uint64_t(picture->tag) << 32 | picture->tag2) : given;
    frame->best_effort_timestamp = frame->pts;
    constexpr int halfTicks = 54'000'000; // of 27 MHz
    const auto* second = Info->display_picture_2nd;
    // The period is that of a frame, thus of two fields, hence the doubled clock. At 25 pictures a
    // second it is 1,080,000: two fields give 2,160,000 / 54,000,000 = 0.04 s, and a repeated
    // field makes it 0.06 s. Two separately coded fields make one frame.
    const int64_t fields = second ? 2 : picture->nb_fields;
    DurationOf(*frame) = av_rescale_q(sequence->frame_period * fields, { 1, halfTicks }, TimeBase);

    // Taking the entry out matters, as the library uses the buffer again for another picture.
    if (const auto captions = CaptionsOf.extract(Info->display_fbuf)) {
        const QByteArray& pairs = captions.mapped();
        if (auto* side = av_frame_new_side_data(frame.get(), AV_FRAME_DATA_A53_CC, size_t(pairs.size())))
            std::ranges::copy(pairs, side->data);
    }
    Ready.push_back(std::move(frame));
}

// ---- interlaced pictures --------------------------------------------------------------------------

TLibMP2Codec::TDeinterlace TLibMP2Codec::TState::ModeFor(const mpeg2_picture_t& picture)
{
    const bool isProgressive = IsProgressive(*Info->sequence, picture);
    if (isProgressive && !(Info->sequence->flags & SEQ_FLAG_PROGRESSIVE_SEQUENCE)) {
        // A film at 24 pictures shows a field again with every other one.
        const bool hasRepeat = picture.flags & PIC_FLAG_REPEAT_FIRST_FIELD;
        // A change to a repeat turns pulldown on, and the change back leaves it on: repeat, none,
        // repeat, none stays pulldown. Two pictures in a row without a repeat end it. Pictures not
        // marked progressive don't touch this, so one among a film's is still woven.
        if (hasRepeat != HadRepeat)
            IsPulldown |= hasRepeat;
        else if (!hasRepeat)
            IsPulldown = false;
        HadRepeat = hasRepeat;
    }
    const int chosen = Options.Lm2Deinterlace;
    // Auto and numbers out of range fall through to the choice by content.
    if (chosen > Auto && chosen < DeinterlaceCount)
        return TDeinterlace(chosen);
    return isProgressive || IsPulldown ? Weave : Blend;
}

void TLibMP2Codec::TState::CopyPicture(AVFrame& to, TDeinterlace mode, bool isTopFirst) const
{
    const mpeg2_sequence_t& sequence = *Info->sequence;
    const bool isNarrow = sequence.chroma_width < sequence.width, isLow = sequence.chroma_height < sequence.height;
    for (int i = 0; i < 3; i++) {
        // Halved sizes round up, so an odd last column or row keeps its chroma: 575 rows have 288.
        const int width = i && isNarrow ? (to.width + 1) / 2 : to.width;
        const int height = i && isLow ? (to.height + 1) / 2 : to.height;
        const ptrdiff_t stride = to.linesize[i]; // the library's own
        if (mode == Blend) {
            DeinterlaceBlendPlane(to.data[i], Info->display_fbuf->buf[i], width, stride, height);
            continue;
        }
        CopyPlane(to.data[i], stride, Info->display_fbuf->buf[i], stride, width, height);
        // Keeps the field shown first. With the bottom one first, even rows are rebuilt from row 2
        // on, and row 0 stays as it is for want of a row above.
        if (mode == Bob && height > 1)
            RebuildField(to.data[i], stride, width, height, isTopFirst ? 1 : 2);
    }
}

// ---- the wrapper ----------------------------------------------------------------------------------

TLibMP2Codec::TLibMP2Codec() = default;
// Defined here because TState is incomplete in the header.
TLibMP2Codec::~TLibMP2Codec() = default;

bool TLibMP2Codec::Open(const TVideoStream& stream)
{
    if (stream.CodecId != videoMpeg1 && stream.CodecId != videoMpeg2)
        return false;
    state = std::make_unique<TState>(stream);
    return state->Decoder != nullptr;
}

AVCodecID TLibMP2Codec::Id() const { return state->Id; }

bool TLibMP2Codec::Send(const AVPacket* packet)
{
    // The end of a picture shows by what follows it.
    static constexpr uint8_t endOfSequence[] = { 0, 0, 1, 0xB7 };
    if (!packet) {
        // An end code finishes the last picture and makes the library show the reference it still
        // holds.
        state->Parse(endOfSequence);
        return true;
    }
    state->TimeBase = packet->time_base;
    // Must come before Parse: the library gives the tag to the next picture that begins.
    if (packet->pts != AV_NOPTS_VALUE)
        state->Library.tag_picture(state->Decoder, uint32_t(uint64_t(packet->pts) >> 32), uint32_t(packet->pts));
    state->PacketDts = packet->dts;
    state->Parse({ packet->data, size_t(packet->size) });
    return true;
}

FramePtr TLibMP2Codec::Take()
{
    // One packet may finish several pictures or none; null means that none is waiting.
    if (state->Ready.empty())
        return nullptr;
    FramePtr frame = std::move(state->Ready.front());
    state->Ready.pop_front();
    return frame;
}

void TLibMP2Codec::Flush()
{
    constexpr int keepHeaders = 0;
    // Zero keeps the known sequence header, so decoding can go on at the next picture; a full
    // reset would wait for a new one.
    state->Library.reset(state->Decoder, keepHeaders);
    state->Ready.clear();
    state->Captions.clear();
    state->CaptionsOf.clear();
    state->References = 0;
    state->IsPulldown = state->HadRepeat = false;
}

// Works from the next picture header on, and only for B pictures, as no other picture needs them
// here.
void TLibMP2Codec::LeaveOutUnneeded(bool does) { state->LeavesOut = does; }

#else // the library was missing when the player was built

// Empty but complete, so that the pointer to it can be destroyed.
struct TLibMP2Codec::TState { };

TLibMP2Codec::TLibMP2Codec() = default;
TLibMP2Codec::~TLibMP2Codec() = default;
bool TLibMP2Codec::Open(const TVideoStream&) { return false; }
bool TLibMP2Codec::Send(const AVPacket*) { return false; }
FramePtr TLibMP2Codec::Take() { return nullptr; }
void TLibMP2Codec::Flush() { }
AVCodecID TLibMP2Codec::Id() const { return AV_CODEC_ID_NONE; }
void TLibMP2Codec::LeaveOutUnneeded(bool) { }

#endif
