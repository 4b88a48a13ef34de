/*
 * Decodes MPEG-4 part 2 with xvidcore, which writes straight into frames of the store. Send keeps
 * the packet's time and passes the bytes to Decode, which calls Step until they are used up. A
 * Step yields a picture for the Ready queue, a new picture size or nothing yet. The times wait
 * apart from the pictures, since packets come in decoding order and pictures in the order of
 * showing.
 */
#include "codecs/video/XvidVideoCodec.h"

#if __has_include(<xvid.h>)
#include "codecs/video/FrameStore.h"
#include "filterbase/CodecModule.h"

#include <xvid.h>

#include <deque>
#include <set>

namespace {

// The order of the members matters: the module is loaded first, the pointers are cleared next, and
// only then does IsComplete fill them and start the library.
struct TLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder(CodecModuleName(TCodecLibrary::Xvid));
    decltype(&::xvid_global) xvid_global = nullptr;
    decltype(&::xvid_decore) xvid_decore = nullptr;
    bool IsComplete = Module.Bind(xvid_global, "xvid_global") && Module.Bind(xvid_decore, "xvid_decore") && Start();

    bool Start() const
    {
        // Has to succeed before a decoder is made. The version tells the library which layout of
        // its structures is in use, so each of them carries it.
        xvid_gbl_init_t start {};
        start.version = XVID_VERSION;
        return xvid_global(nullptr, XVID_GBL_INIT, &start, nullptr) >= 0;
    }
};

// The number picks a standard shape, such as 2 for 12:11; the extended one brings its own ratio.
// Others give 0:1, which means unknown.
AVRational PixelOf(int shape, int width, int height)
{
    constexpr AVRational shapes[] = { { 0, 1 }, { 1, 1 }, { 12, 11 }, { 10, 11 }, { 16, 11 }, { 40, 33 } };
    if (shape == XVID_PAR_EXT)
        return { width, height };
    return shape >= 0 && shape < int(std::size(shapes)) ? shapes[shape] : AVRational { 0, 1 };
}

} // namespace

struct TXvidVideoCodec::TState {
    ~TState()
    {
        if (Decoder)
            Library.xvid_decore(Decoder, XVID_DEC_DESTROY, nullptr, nullptr);
    }

    void Decode(std::span<uint8_t> bytes);
    int Step(uint8_t* bytes, int length); // what it has read; negative: nothing more can come
    void TakeVolume(const xvid_dec_stats_t& stats);

    TLibrary Library;
    void* Decoder = nullptr;
    // The size of the next frame to be made: the track's at first, then what the stream says.
    QSize Size;
    AVRational Pixel { 0, 1 };
    TFrameStore Store;
    std::deque<FramePtr> Ready;
    // True at the start and after a flush; the next Step tells the library and clears it.
    bool IsAfterGap = true;

    // Pictures come out in the order of showing, so each has the earliest time that is left.
    std::multiset<int64_t> Stamps;
    int64_t Duration = 0;
};

int TXvidVideoCodec::TState::Step(uint8_t* bytes, int length)
{
    // Made before it is known whether a picture comes, as the library needs a place to write.
    // Unused memory returns to the store when this goes out of scope.
    FramePtr picture = Store.Make(AV_PIX_FMT_YUV420P, Size);
    if (!picture)
        return XVID_ERR_MEMORY;
    xvid_dec_frame_t frame {};
    frame.version = XVID_VERSION;
    frame.general = std::exchange(IsAfterGap, false) ? XVID_DISCONTINUITY : 0;
    frame.bitstream = bytes;
    frame.length = length;
    frame.output.csp = XVID_CSP_PLANAR;
    for (int i = 0; i < 3; i++) {
        frame.output.plane[i] = picture->data[i];
        frame.output.stride[i] = picture->linesize[i];
    }
    xvid_dec_stats_t stats {};
    stats.version = XVID_VERSION;
    const int read = Library.xvid_decore(Decoder, XVID_DEC_DECODE, &frame, &stats);
    // Bytes may be read without a picture to show, as the library holds one back.
    if (read < 0 || stats.type == XVID_TYPE_NOTHING)
        return read;
    // Only a header was read. Its size takes effect before the next Step makes a frame, which then
    // reads the picture behind it.
    if (stats.type == XVID_TYPE_VOL) {
        TakeVolume(stats);
        return read;
    }
    // Packets timed 0, 120, 40, 80 show how: 0 gives no picture yet, 120 brings out the one for 0,
    // then 40 and 80 bring out their own, and 120 waits for the next packet.
    picture->pts = picture->best_effort_timestamp =
        Stamps.empty() ? AV_NOPTS_VALUE : Stamps.extract(Stamps.begin()).value();
    DurationOf(*picture) = Duration;
    picture->sample_aspect_ratio = Pixel;
    picture->pict_type = stats.type == XVID_TYPE_SVOP ? AV_PICTURE_TYPE_S : AVPictureType(stats.type);
    Ready.push_back(std::move(picture));
    return read;
}

void TXvidVideoCodec::TState::TakeVolume(const xvid_dec_stats_t& stats)
{
    const auto& volume = stats.data.vol;
    Size = { volume.width, volume.height };
    Pixel = PixelOf(volume.par, volume.par_width, volume.par_height);
}

// A packet may hold two pictures. What stands in the next one's place then is a byte or two.
void TXvidVideoCodec::TState::Decode(std::span<uint8_t> bytes)
{
    constexpr size_t leastPicture = 4;
    while (bytes.size() >= leastPicture) {
        const int read = Step(bytes.data(), int(bytes.size()));
        // Without progress the loop would never end, so zero stops it as an error does.
        if (read <= 0)
            return;
        bytes = bytes.subspan(std::min(size_t(read), bytes.size()));
    }
}

// ---- the wrapper ----------------------------------------------------------------------------------

TXvidVideoCodec::TXvidVideoCodec() = default;
TXvidVideoCodec::~TXvidVideoCodec() = default;

bool TXvidVideoCodec::Open(const TVideoStream& stream)
{
    if (stream.CodecId != videoMpeg4)
        return false;
    state = std::make_unique<TState>();
    if (!state->Library.IsComplete)
        return false;
    // Reached only with the library started, since making a decoder calls into it.
    const AVCodecParameters& track = stream.Track;
    state->Size = { track.width, track.height };
    xvid_dec_create_t create {};
    create.version = XVID_VERSION;
    create.width = track.width;
    create.height = track.height;
    create.fourcc = int(track.codec_tag);
    create.num_threads = stream.Threads;
    // Decoder is still null here, so the destructor has nothing to destroy.
    if (state->Library.xvid_decore(nullptr, XVID_DEC_CREATE, &create, nullptr) < 0)
        return false;
    state->Decoder = create.handle;
    if (track.extradata_size > 0) // the headers may stand there alone
        state->Decode({ track.extradata, size_t(track.extradata_size) });
    return true;
}

bool TXvidVideoCodec::Send(const AVPacket* packet)
{
    constexpr int atEnd = -1;
    if (!packet) {
        (void)state->Step(nullptr, atEnd);
        return true;
    }
    if (const int64_t stamp = packet->pts == AV_NOPTS_VALUE ? packet->dts : packet->pts; stamp != AV_NOPTS_VALUE)
        state->Stamps.insert(stamp);
    state->Duration = packet->duration;
    state->Decode({ packet->data, size_t(packet->size) });
    // The library holds back one picture. After a seek, and in a damaged stream, not every packet makes one.
    constexpr size_t mostWaiting = 1;
    // Comes after Decode, so this packet's pictures have taken their times. If 160 and 200 are
    // left, 160 is dropped, else all later pictures would be late.
    while (state->Stamps.size() > mostWaiting)
        state->Stamps.erase(state->Stamps.begin());
    return true;
}

FramePtr TXvidVideoCodec::Take()
{
    if (state->Ready.empty())
        return nullptr;
    FramePtr frame = std::move(state->Ready.front());
    state->Ready.pop_front();
    return frame;
}

// The library itself learns of the gap only with the next Step.
void TXvidVideoCodec::Flush()
{
    state->Ready.clear();
    state->Stamps.clear();
    state->IsAfterGap = true;
}

#else // the library was missing when the player was built

// Never created, as Open refuses; it only completes the type for the pointer.
struct TXvidVideoCodec::TState { };

TXvidVideoCodec::TXvidVideoCodec() = default;
TXvidVideoCodec::~TXvidVideoCodec() = default;
bool TXvidVideoCodec::Open(const TVideoStream&) { return false; }
bool TXvidVideoCodec::Send(const AVPacket*) { return false; }
FramePtr TXvidVideoCodec::Take() { return nullptr; }
void TXvidVideoCodec::Flush() { }

#endif
