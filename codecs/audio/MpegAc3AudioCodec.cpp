/*
 * Decodes two kinds of sound in one class: MPEG audio through the base class and libavcodec, AC-3
 * through liba52. Open chooses by the codec number, and from then on the pointer ac3 decides where
 * Decode, Flush and LibraryName turn. For AC-3, AppendFrame checks a frame's header, starts the
 * frame and has AppendBlocks fetch its six blocks. Without the header of liba52 only the MPEG half
 * can be opened.
 */
#include "codecs/audio/MpegAc3AudioCodec.h"

#if __has_include(<a52dec/a52.h>)
#include "codecs/audio/BlockDecoder.h"
#include "filterbase/CodecModule.h"

extern "C" {
#include <a52dec/a52.h>
}

#include <algorithm>

namespace {

struct TA52 : TCodecEntries {
    TA52()
        : TCodecEntries(TCodecLibrary::A52)
    {
    }
    decltype(&a52_init) Init = Entry("a52_init");
    decltype(&a52_samples) Samples = Entry("a52_samples");
    decltype(&a52_syncinfo) SyncInfo = Entry("a52_syncinfo");
    decltype(&a52_frame) Frame = Entry("a52_frame");
    decltype(&a52_block) Block = Entry("a52_block");
    decltype(&a52_free) Free = Entry("a52_free");
};

constexpr int shortestHeader = 7, blocks = 6;

// The index is the mode in the low bits of the flags. The bass channel comes before the others.
using TSpeakers = std::vector<uint32_t>;
const TSpeakers modes[] = {
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT }, // two languages, say
    { AV_CH_FRONT_CENTER }, { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_BACK_CENTER },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT, AV_CH_BACK_CENTER },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT, AV_CH_SIDE_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT, AV_CH_SIDE_RIGHT },
    { AV_CH_FRONT_CENTER },                                          // the first of two alone, and the second
    { AV_CH_FRONT_CENTER }, { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT }, // matrixed
};

TSpeakers SpeakersOf(int flags)
{
    // A mode past the table takes its last row, so the result is never empty. Mode 7 with bass
    // gives bass, left, centre, right and both sides, in the order of the library's planes.
    TSpeakers speakers = modes[std::min<size_t>(flags & A52_CHANNEL_MASK, std::size(modes) - 1)];
    if (flags & A52_LFE)
        speakers.insert(speakers.begin(), AV_CH_LOW_FREQUENCY);
    return speakers;
}

} // namespace

struct TMpegAc3AudioCodec::TAc3 : TBlockDecoder<TA52, a52_state_t> {
    bool AppendFrame(uint8_t* frame, int size) override;
};

bool TMpegAc3AudioCodec::TAc3::AppendFrame(uint8_t* frame, int size)
{
    int flags = 0, rate = 0, bitRate = 0;
    if (size < shortestHeader)
        return false;
    const int length = library.SyncInfo(frame, &flags, &rate, &bitRate);
    // Level 1 and a bias of 0 ask for floats around zero with full scale at 1; the added flag lets
    // the library lower the level where mixing channels could exceed that.
    float level = 1;
    flags |= A52_ADJUST_LEVEL;
    // The order counts: Frame isn't told the size, so the length must be checked first, and
    // SpeakersOf must come last because Frame rewrites the flags to the mode it puts out.
    return length > 0 && length <= size && library.Frame(decoder, frame, &flags, &level, 0) == 0
        && AppendBlocks(blocks, rate, SpeakersOf(flags));
}

#else // the library was missing when the player was built

// With these the code below compiles unchanged; as Open fails, ac3 stays null.
struct TMpegAc3AudioCodec::TAc3 {
    bool Open() { return false; }
    bool Decode(const AVPacket&, ISoundSink&) { return false; }
    void Flush() { }
};

#endif

TMpegAc3AudioCodec::TMpegAc3AudioCodec() = default;
TMpegAc3AudioCodec::~TMpegAc3AudioCodec() = default;

QString TMpegAc3AudioCodec::LibraryName() const { return ac3 ? "liba52" : TLibAVCodecAudio::LibraryName(); }

bool TMpegAc3AudioCodec::Open(int codecId, const MediaType& type)
{
    // The base class knows this sound by another number, so codecId can't be passed on as it is.
    if (codecId == audioMpeg)
        return TLibAVCodecAudio::Open(audioMpegLibrary, type);
    auto made = std::make_unique<TAc3>();
    if (codecId != audioAc3 || !made->Open())
        return false;
    ac3 = std::move(made);
    return true;
}

bool TMpegAc3AudioCodec::Decode(const AVPacket* packet, ISoundSink& sink)
{
    // At the end of the stream (null) there's nothing to do for AC-3, while libavcodec must see
    // the null to give out what it still holds.
    return ac3 ? !packet || ac3->Decode(*packet, sink) : TLibAVCodecAudio::Decode(packet, sink);
}

void TMpegAc3AudioCodec::Flush()
{
    if (ac3)
        ac3->Flush();
    else
        TLibAVCodecAudio::Flush();
}
