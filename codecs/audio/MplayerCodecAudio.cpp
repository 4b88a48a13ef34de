/*
 * Decodes MPEG audio through the base class and AC-3 with liba52, whose blocks it fetches itself.
 * Open makes a TAc3 for AC-3 alone, and whether ac3 is set steers all later calls. For AC-3,
 * Decode copies the packet, AppendFrame reads the frame at its start and gathers six blocks in
 * Sound, and Give sends them to the sink. Flush replaces the library's decoder, since it carries
 * sound over from block to block.
 */
#include "codecs/audio/MplayerCodecAudio.h"

#include "codecs/audio/PacketSound.h"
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

constexpr int shortestHeader = 7, blocks = 6, blockSamples = 256;

// By the mode in the low bits of the flags. The bass channel comes before them.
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
    // Modes past the table share its last row. The bass is put in front because its plane is the
    // first: mode 2 with bass gives bass, left, right.
    TSpeakers speakers = modes[std::min<size_t>(flags & A52_CHANNEL_MASK, std::size(modes) - 1)];
    if (flags & A52_LFE)
        speakers.insert(speakers.begin(), AV_CH_LOW_FREQUENCY);
    return speakers;
}

} // namespace

struct TMplayerCodecAudio::TAc3 {
    ~TAc3() { Close(); }
    bool Open()
    {
        // Init may be called only if the library is complete; its 0 asks for no processor-specific
        // code.
        Decoder = A52.IsComplete() ? A52.Init(0) : nullptr;
        return Decoder != nullptr;
    }
    void Close()
    {
        // The pointer is cleared as it is freed, so the destructor can follow a Close without
        // freeing twice.
        if (Decoder)
            A52.Free(std::exchange(Decoder, nullptr));
    }
    bool AppendFrame(uint8_t* bytes, int size);

    TA52 A52;
    a52_state_t* Decoder = nullptr;
    std::vector<uint8_t> Bytes; // of a packet; the library reads a little past their end
    TPacketSound Sound;
};

bool TMplayerCodecAudio::TAc3::AppendFrame(uint8_t* bytes, int size)
{
    int flags = 0, rate = 0, bitRate = 0;
    // SyncInfo reads the header without knowing the size, so shorter data must be turned away
    // here.
    if (size < shortestHeader)
        return false;
    const int length = A52.SyncInfo(bytes, &flags, &rate, &bitRate);
    float level = 1;
    flags |= A52_ADJUST_LEVEL;
    if (length <= 0 || length > size || A52.Frame(Decoder, bytes, &flags, &level, 0) != 0)
        return false;
    // Only now do the flags hold the mode that Frame puts out, which may differ from that of the
    // header.
    const TSpeakers speakers = SpeakersOf(flags);
    bool isFine = true;
    // A frame that has begun always yields 6 * 256 = 1536 samples a channel, so the time stays
    // right. If the third block fails, the last four are silent: 1024 samples.
    for (int block = 0; block < blocks; block++) {
        isFine = isFine && A52.Block(Decoder) == 0; // what follows a broken one can't be read either
        // Append copies the samples at once, as the next Block overwrites them.
        Sound.Append(rate, speakers, isFine ? A52.Samples(Decoder) : nullptr, blockSamples);
    }
    return isFine;
}

TMplayerCodecAudio::TMplayerCodecAudio() = default;
TMplayerCodecAudio::~TMplayerCodecAudio() = default;

QString TMplayerCodecAudio::LibraryName() const { return ac3 ? "liba52" : TLibAVCodecAudio::LibraryName(); }

bool TMplayerCodecAudio::Open(int codecId, const MediaType& type)
{
    if (codecId == audioMpeg)
        return TLibAVCodecAudio::Open(audioMpegLibrary, type);
    auto made = std::make_unique<TAc3>();
    if (codecId != audioAc3 || !made->Open())
        return false;
    ac3 = std::move(made);
    return true;
}

bool TMplayerCodecAudio::Decode(const AVPacket* packet, ISoundSink& sink)
{
    if (!ac3)
        return TLibAVCodecAudio::Decode(packet, sink);
    if (!packet)
        return true;
    ac3->Bytes.assign(packet->data, packet->data + packet->size);
    // The added bytes are zeros. AppendFrame gets the packet's own size, so that they don't count
    // as part of a frame.
    ac3->Bytes.resize(ac3->Bytes.size() + AV_INPUT_BUFFER_PADDING_SIZE);
    const bool isFine = ac3->AppendFrame(ac3->Bytes.data(), packet->size);
    // Also after a failure, so that the blocks before a broken one are heard.
    ac3->Sound.Give(*packet, sink);
    return isFine;
}

void TMplayerCodecAudio::Flush()
{
    if (!ac3)
        return TLibAVCodecAudio::Flush();
    ac3->Close(); // half of the last block is still in it
    (void)ac3->Open();
    ac3->Sound.Reset();
}
