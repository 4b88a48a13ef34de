#include "codecs/audio/LibDTSCodecAudio.h"

#include "codecs/audio/PacketSound.h"
#include "filterbase/CodecModule.h"

extern "C" {
#include <dca.h>
}

#include <algorithm>

namespace {

struct TDca : TCodecEntries {
    TDca()
        : TCodecEntries(TCodecLibrary::Dts)
    {
    }
    decltype(&dca_init) Init = Entry("dca_init");
    decltype(&dca_syncinfo) SyncInfo = Entry("dca_syncinfo");
    decltype(&dca_frame) Frame = Entry("dca_frame");
    decltype(&dca_blocks_num) BlocksNum = Entry("dca_blocks_num");
    decltype(&dca_block) Block = Entry("dca_block");
    decltype(&dca_samples) Samples = Entry("dca_samples");
    decltype(&dca_free) Free = Entry("dca_free");
};

constexpr int shortestHeader = 14, blockSamples = 256;

// By the mode in the low bits of the flags. The bass channel comes behind them.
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
    if (flags & DCA_LFE && !speakers.empty())
        speakers.push_back(AV_CH_LOW_FREQUENCY);
    return speakers;
}

} // namespace

struct TLibDTSCodecAudio::TState {
    ~TState() { Close(); }
    bool Open()
    {
        Decoder = Dca.IsComplete() ? Dca.Init(0) : nullptr;
        return Decoder != nullptr;
    }
    void Close()
    {
        if (Decoder)
            Dca.Free(std::exchange(Decoder, nullptr));
    }
    bool AppendFrame(uint8_t* bytes, int size);

    TDca Dca;
    dca_state_t* Decoder = nullptr;
    std::vector<uint8_t> Bytes; // of a packet; the library reads a little past their end
    TPacketSound Sound;
};

bool TLibDTSCodecAudio::TState::AppendFrame(uint8_t* bytes, int size)
{
    int flags = 0, rate = 0, bitRate = 0, frameSamples = 0;
    if (size < shortestHeader)
        return false;
    const int length = Dca.SyncInfo(Decoder, bytes, &flags, &rate, &bitRate, &frameSamples);
    if (length <= 0 || length > size || SpeakersOf(flags).empty())
        return false;
    float level = 1;
    flags |= DCA_ADJUST_LEVEL;
    if (Dca.Frame(Decoder, bytes, &flags, &level, 0) != 0)
        return false;
    const TSpeakers speakers = SpeakersOf(flags);
    bool isFine = !speakers.empty();
    for (int block = isFine ? Dca.BlocksNum(Decoder) : 0; block > 0; block--) {
        isFine = isFine && Dca.Block(Decoder) == 0; // what follows a broken one can't be read either
        Sound.Append(rate, speakers, isFine ? Dca.Samples(Decoder) : nullptr, blockSamples);
    }
    return isFine;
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
    if (!state || !packet)
        return state != nullptr;
    state->Bytes.assign(packet->data, packet->data + packet->size);
    state->Bytes.resize(state->Bytes.size() + AV_INPUT_BUFFER_PADDING_SIZE);
    const bool isFine = state->AppendFrame(state->Bytes.data(), packet->size);
    state->Sound.Give(*packet, sink);
    return isFine;
}

void TLibDTSCodecAudio::Flush()
{
    if (!state)
        return;
    state->Close(); // its filters still hold old sound
    (void)state->Open();
    state->Sound.Reset();
}
