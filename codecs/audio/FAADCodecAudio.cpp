/*
 * Decodes AAC through FAAD2, or refuses to decode when the library's header was absent from the
 * build. Opening derives the decoder's configuration from the container's extra data, and the
 * state keeps it, because flushing closes the decoder and opens it again with the same bytes. A
 * packet is cut into ADTS frames or taken whole as a raw one; the sound of its frames gathers in
 * the state and goes to the sink once per packet. Encoding is left to the base class and doesn't
 * touch this state.
 */
#include "codecs/audio/FAADCodecAudio.h"

#if __has_include(<neaacdec.h>)
#include "codecs/audio/PacketSound.h"
#include "core/streams/BitStream.h"
#include "demux/DemuxTracks.h"
#include "filterbase/CodecModule.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "platform/filters/CodecTypes.h"

#include <neaacdec.h>

namespace {

// Each pointer has its type from the library's header and is looked up by name, so both names on a
// line must agree. IsComplete() is asked before the first call.
struct TFaad : TCodecEntries {
    TFaad()
        : TCodecEntries(TCodecLibrary::Faad)
    {
    }
    decltype(&NeAACDecOpen) Open = Entry("NeAACDecOpen");
    decltype(&NeAACDecClose) Close = Entry("NeAACDecClose");
    decltype(&NeAACDecGetCurrentConfiguration) GetConfiguration = Entry("NeAACDecGetCurrentConfiguration");
    decltype(&NeAACDecSetConfiguration) SetConfiguration = Entry("NeAACDecSetConfiguration");
    decltype(&NeAACDecInit2) Init = Entry("NeAACDecInit2");
    decltype(&NeAACDecPostSeekReset) PostSeekReset = Entry("NeAACDecPostSeekReset");
    decltype(&NeAACDecDecode) Decode = Entry("NeAACDecDecode");
};

// The index is the library's number of a channel's position.
constexpr uint32_t speakers[] = { 0, AV_CH_FRONT_CENTER, AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT,
    AV_CH_SIDE_RIGHT, AV_CH_BACK_LEFT, AV_CH_BACK_RIGHT, AV_CH_BACK_CENTER, AV_CH_LOW_FREQUENCY };

// The AudioSpecificConfig of ISO/IEC 14496-3. Some containers have the header of an ADTS frame in its place.
QByteArray ConfigurationOf(QByteArrayView extra)
{
    // Shorter data is taken for a configuration as it is and never searched. In longer data the
    // header may begin at any byte.
    constexpr qsizetype leastWithHeader = 21;
    for (qsizetype at = 0; extra.size() >= leastWithHeader && at < extra.size(); at++) {
        if (const auto header = ParseADTSHeader(extra.sliced(at)))
            return BuildAACAudioSpecificConfig(header->Profile, header->SampleRate, header->ChannelConfiguration);
    }
    return extra.toByteArray();
}

// Reads object type, rate index and channel configuration, with the longer forms of the first two
// skipped. The bytes 12 08 (hex) give type 2, rate index 4 and channels 1: mono.
bool IsMono(QByteArrayView configuration)
{
    constexpr int longType = 31, writtenRate = 15;
    TBitStream bits(configuration);
    if (bits.Number(5) == longType)
        bits.Skip(6);
    if (bits.Number(4) == writtenRate)
        bits.Skip(24);
    return bits.Number(4) == 1;
}

} // namespace

struct TFAADCodecAudio::TState {
    // This body runs before the members are destroyed, so the library's entries can still be
    // called.
    ~TState() { Close(); }
    bool Open();
    void Close()
    {
        if (Decoder)
            Faad.Close(std::exchange(Decoder, nullptr));
    }
    bool AppendFrame(QByteArrayView bytes);

    TFaad Faad;
    NeAACDecHandle Decoder = nullptr;
    QByteArray Configuration;
    TPacketSound Sound;
};

bool TFAADCodecAudio::TState::Open()
{
    // On failure Decoder stays null, which AppendFrame() and Close() both allow for.
    Decoder = Faad.IsComplete() && !Configuration.isEmpty() ? Faad.Open() : nullptr;
    if (!Decoder)
        return false;
    NeAACDecConfigurationPtr wanted = Faad.GetConfiguration(Decoder);
    wanted->outputFormat = FAAD_FMT_FLOAT;
    wanted->dontUpSampleImplicitSBR = 1; // the rate doubles when the stream does have it
    Faad.SetConfiguration(Decoder, wanted);
    unsigned long rate = 0;
    unsigned char channels = 0;
    auto* bytes = reinterpret_cast<unsigned char*>(Configuration.data());
    const auto result = int8_t(Faad.Init(Decoder, bytes, size_t(Configuration.size()), &rate, &channels));
    if (result < 0) { // a char, which has no sign on some machines
        Close();
        return false;
    }
    Faad.PostSeekReset(Decoder, 1); // else the first packet gives nothing, and all sound comes early
    return true;
}

bool TFAADCodecAudio::TState::AppendFrame(QByteArrayView bytes)
{
    NeAACDecFrameInfo info {};
    auto* begin = reinterpret_cast<unsigned char*>(const_cast<char*>(bytes.data()));
    const auto* samples =
        Decoder ? static_cast<const float*>(Faad.Decode(Decoder, &info, begin, size_t(bytes.size()))) : nullptr;
    // Zero channels must end here, since the count of samples is divided by them below.
    if (info.error || !samples || !info.channels)
        return false;
    // Mono comes twice, in case that the stream makes stereo of it.
    const int channels = IsMono(Configuration) && !info.ps ? 1 : info.channels;
    // The samples are interleaved: each plane starts at its channel's first sample and advances by
    // info.channels, even when only one channel of a doubled mono is used. info.samples counts all
    // channels, so 2048 in stereo are 1024 frames.
    std::vector<TSpeakerPlane> planes;
    for (int channel = 0; channel < channels; channel++) {
        const size_t position = info.channel_position[channel];
        planes.push_back({ samples + channel, position < std::size(speakers) ? speakers[position] : 0 });
    }
    Sound.Append(int(info.samplerate), planes, info.samples / info.channels, info.channels);
    return true;
}

TFAADCodecAudio::TFAADCodecAudio()
    : TLibAVCodecAudio(AV_CODEC_ID_AAC)
{
}

TFAADCodecAudio::~TFAADCodecAudio() = default;

bool TFAADCodecAudio::Open(int codecId, const MediaType& type)
{
    const ParametersPtr track = codecId == audioAac ? ParametersOf(type) : nullptr;
    if (!track || track->codec_id != AV_CODEC_ID_AAC)
        return false;
    // The new state replaces the old only after it has opened; a failure leaves the member as it
    // was.
    auto made = std::make_unique<TState>();
    made->Configuration = ConfigurationOf({ reinterpret_cast<const char*>(track->extradata), track->extradata_size });
    if (!made->Open())
        return false;
    state = std::move(made);
    return true;
}

bool TFAADCodecAudio::Decode(const AVPacket* packet, ISoundSink& sink)
{
    // At the end there is nothing to drain, so only a codec that isn't open reports a failure.
    if (!state || !packet)
        return state != nullptr;
    QByteArrayView bytes(reinterpret_cast<const char*>(packet->data), packet->size);
    bool isFine = true;
    while (isFine && !bytes.isEmpty()) {
        const auto header = ParseADTSHeader(bytes); // no raw packet begins like one
        const qsizetype length = header ? header->Length : bytes.size();
        // A frame that claims more bytes than are left is broken and isn't decoded. The limit
        // below keeps the cut inside the packet then.
        isFine =
            length <= bytes.size() && state->AppendFrame(bytes.first(length).sliced(header ? header->HeaderLength : 0));
        bytes = bytes.sliced(std::min(length, bytes.size()));
    }
    // Done after a broken frame too, so that the good frames before it are still heard.
    state->Sound.Give(*packet, sink);
    return isFine;
}

void TFAADCodecAudio::Flush()
{
    if (!state)
        return;
    state->Close(); // half of the last frame is still in it
    (void)state->Open();
    state->Sound.Reset();
}

#else // the library was missing when the player was built

// Empty but defined: the unique_ptr in the header needs a complete type where the destructor is
// written.
struct TFAADCodecAudio::TState { };

TFAADCodecAudio::TFAADCodecAudio() // it still encodes
    : TLibAVCodecAudio(AV_CODEC_ID_AAC)
{
}
TFAADCodecAudio::~TFAADCodecAudio() = default;
bool TFAADCodecAudio::Open(int, const MediaType&) { return false; }
bool TFAADCodecAudio::Decode(const AVPacket*, ISoundSink&) { return false; }
void TFAADCodecAudio::Flush() { }

#endif
