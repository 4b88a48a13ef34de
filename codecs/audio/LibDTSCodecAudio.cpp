/*
 * Turns DTS packets into float samples through functions of libdca that are found by name. Open
 * keeps a new state only if the codec number fits and the library opens; Decode and Flush then
 * pass their work to it. For a frame, AppendFrame checks the header, starts the frame and hands
 * the number of blocks, the rate and the speakers to AppendBlocks. Built without the library's
 * header, the class remains but opens nothing.
 */
#include "codecs/audio/LibDTSCodecAudio.h"

#if __has_include(<dca.h>)
#include "codecs/audio/BlockDecoder.h"
#include "filterbase/CodecModule.h"

extern "C" {
#include <dca.h>
}

namespace {

struct TDca : TCodecEntries {
    TDca()
        : TCodecEntries(TCodecLibrary::Dts)
    {
    }
    // The types come from the library's own header, so calls are checked against its prototypes
    // although the functions are looked up by name.
    decltype(&dca_init) Init = Entry("dca_init");
    decltype(&dca_syncinfo) SyncInfo = Entry("dca_syncinfo");
    decltype(&dca_frame) Frame = Entry("dca_frame");
    decltype(&dca_blocks_num) BlocksNum = Entry("dca_blocks_num");
    decltype(&dca_block) Block = Entry("dca_block");
    decltype(&dca_samples) Samples = Entry("dca_samples");
    decltype(&dca_free) Free = Entry("dca_free");
};

constexpr int shortestHeader = 14;

// The index is the mode in the low bits of the flags. The bass channel comes behind the others.
using TSpeakers = std::vector<uint32_t>;
const TSpeakers modes[] = {
    { AV_CH_FRONT_CENTER },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT }, // two languages, say
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT }, // as sum and difference
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT }, // matrixed
    { AV_CH_FRONT_CENTER, AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_BACK_CENTER },
    { AV_CH_FRONT_CENTER, AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_BACK_CENTER },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT, AV_CH_SIDE_RIGHT },
    { AV_CH_FRONT_CENTER, AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT, AV_CH_SIDE_RIGHT },
};

// Empty: more channels than the library decodes.
TSpeakers SpeakersOf(int flags)
{
    const auto mode = size_t(flags & DCA_CHANNEL_MASK);
    TSpeakers speakers = mode < std::size(modes) ? modes[mode] : TSpeakers();
    // An unknown mode stays empty even with the bass bit set, since AppendFrame takes empty for a
    // refusal. Mode 9 with bass gives centre, left, right, both sides and bass: six channels.
    if (flags & DCA_LFE && !speakers.empty())
        speakers.push_back(AV_CH_LOW_FREQUENCY);
    return speakers;
}

} // namespace

struct TLibDTSCodecAudio::TState : TBlockDecoder<TDca, dca_state_t> {
    bool AppendFrame(uint8_t* frame, int size) override;
};

bool TLibDTSCodecAudio::TState::AppendFrame(uint8_t* frame, int size)
{
    int flags = 0, rate = 0, bitRate = 0, frameSamples = 0;
    if (size < shortestHeader)
        return false;
    // Neither SyncInfo nor Frame is told how many bytes there are, hence the check of the size
    // before the one and of the length before the other.
    const int length = library.SyncInfo(decoder, frame, &flags, &rate, &bitRate, &frameSamples);
    if (length <= 0 || length > size || SpeakersOf(flags).empty())
        return false;
    float level = 1;
    flags |= DCA_ADJUST_LEVEL;
    if (library.Frame(decoder, frame, &flags, &level, 0) != 0)
        return false;
    // Frame has written the mode it really puts out into the flags, so the speakers are looked up
    // anew.
    const TSpeakers speakers = SpeakersOf(flags);
    return !speakers.empty() && AppendBlocks(library.BlocksNum(decoder), rate, speakers);
}

TLibDTSCodecAudio::TLibDTSCodecAudio() = default;
TLibDTSCodecAudio::~TLibDTSCodecAudio() = default;

bool TLibDTSCodecAudio::Open(int codecId, const MediaType&)
{
    auto made = std::make_unique<TState>();
    if (codecId != audioDts || !made->Open())
        return false;
    state = std::move(made);
    return true;
}

bool TLibDTSCodecAudio::Decode(const AVPacket* packet, ISoundSink& sink)
{
    return state && (!packet || state->Decode(*packet, sink));
}

void TLibDTSCodecAudio::Flush()
{
    if (state)
        state->Flush();
}

#else // the library was missing when the player was built

struct TLibDTSCodecAudio::TState { };

TLibDTSCodecAudio::TLibDTSCodecAudio() = default;
TLibDTSCodecAudio::~TLibDTSCodecAudio() = default;
bool TLibDTSCodecAudio::Open(int, const MediaType&) { return false; }
bool TLibDTSCodecAudio::Decode(const AVPacket*, ISoundSink&) { return false; }
void TLibDTSCodecAudio::Flush() { }

#endif
