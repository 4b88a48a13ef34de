#include "codecs/audio/VorbisCodecAudio.h"

#include "filterbase/CodecModule.h"

#include <vorbis/vorbisenc.h>

#include <cstring>

namespace {

struct TLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder(CodecModuleName(TCodecLibrary::Vorbis));
    bool IsComplete = true;

    template <class Function> Function* Bound(const char* name)
    {
        Function* entry = nullptr;
        IsComplete &= Module.Bind(entry, name);
        return entry;
    }
#define ENTRY(name) decltype(&::vorbis_##name) name = Bound<decltype(::vorbis_##name)>("vorbis_" #name)
    ENTRY(info_init);
    ENTRY(info_clear);
    ENTRY(info_blocksize);
    ENTRY(encode_setup_vbr);
    ENTRY(encode_setup_managed);
    ENTRY(encode_ctl);
    ENTRY(encode_setup_init);
    ENTRY(comment_init);
    ENTRY(comment_add_tag);
    ENTRY(comment_clear);
    ENTRY(block_init);
    ENTRY(block_clear);
    ENTRY(dsp_clear);
    ENTRY(analysis_init);
    ENTRY(analysis_headerout);
    ENTRY(analysis_buffer);
    ENTRY(analysis_wrote);
    ENTRY(analysis_blockout);
    ENTRY(analysis);
    ENTRY(bitrate_addblock);
    ENTRY(bitrate_flushpacket);
#undef ENTRY
};

// The three headers in one piece, as containers take them: their number less one, the laced lengths of all but the
// last, and their bytes.
QByteArray Laced(const ogg_packet (&headers)[3])
{
    QByteArray laced(1, 2);
    for (const ogg_packet& header : std::span(headers).first(2))
        laced += QByteArray(header.bytes / 255, '\xFF') + char(header.bytes % 255);
    for (const ogg_packet& header : headers)
        laced.append(reinterpret_cast<const char*>(header.packet), header.bytes);
    return laced;
}

} // namespace

struct TVorbisCodecAudio::TState {
    ~TState()
    {
        if (!Library.IsComplete)
            return;
        Library.block_clear(&Block);
        Library.dsp_clear(&Analysis);
        Library.info_clear(&Info);
    }

    TLibrary Library;
    vorbis_info Info {};
    vorbis_dsp_state Analysis {};
    vorbis_block Block {};
    QByteArray Headers;
    int Padding = 0;     // the first packet decodes to nothing, and is counted as half a short block
    int64_t Granule = 0; // where the last packet ended
};

TVorbisCodecAudio::TVorbisCodecAudio() = default;
TVorbisCodecAudio::~TVorbisCodecAudio() = default;

bool TVorbisCodecAudio::TakesRate(int sampleRate) const { return sampleRate >= 8000 && sampleRate <= 50'000; }

bool TVorbisCodecAudio::OpenEncoder(int sampleRate, int channels, int bitsPerSecond)
{
    state.reset();
    auto made = std::make_unique<TState>();
    const TLibrary& vorbis = made->Library;
    vorbis_info* info = &made->Info;
    if (!vorbis.IsComplete || channels < 1 || channels > 2)
        return false;

    vorbis.info_init(info);
    const int refusal = bitsPerSecond > 0
        ? vorbis.encode_setup_managed(info, channels, sampleRate, -1, bitsPerSecond, -1)
        : vorbis.encode_setup_vbr(info, channels, sampleRate, Quality);
    if (refusal || (bitsPerSecond > 0 && !IsAverageBitRate && vorbis.encode_ctl(info, OV_ECTL_RATEMANAGE2_SET, nullptr))
        || vorbis.encode_setup_init(info) || vorbis.analysis_init(&made->Analysis, info)
        || vorbis.block_init(&made->Analysis, &made->Block))
        return false;

    vorbis_comment comment;
    ogg_packet headers[3];
    vorbis.comment_init(&comment);
    vorbis.comment_add_tag(&comment, "ENCODER", "Vantorel");
    const bool hasHeaders = !vorbis.analysis_headerout(&made->Analysis, &comment, headers, headers + 1, headers + 2);
    vorbis.comment_clear(&comment);
    if (!hasHeaders)
        return false;
    made->Headers = Laced(headers);
    made->Padding = vorbis.info_blocksize(info, 0) / 2;
    made->Granule = -made->Padding;
    state = std::move(made);
    return true;
}

ParametersPtr TVorbisCodecAudio::Parameters() const
{
    ParametersPtr parameters(state ? avcodec_parameters_alloc() : nullptr);
    if (!parameters)
        return nullptr;
    const auto size = size_t(state->Headers.size());
    parameters->extradata = static_cast<uint8_t*>(av_mallocz(size + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!parameters->extradata)
        return nullptr;
    std::memcpy(parameters->extradata, state->Headers.constData(), size);
    parameters->extradata_size = int(size);
    parameters->codec_type = AVMEDIA_TYPE_AUDIO;
    parameters->codec_id = AV_CODEC_ID_VORBIS;
    parameters->sample_rate = int(state->Info.rate);
    parameters->bit_rate = std::max(state->Info.bitrate_nominal, 0L);
    parameters->initial_padding = state->Padding;
    parameters->frame_size = state->Padding; // every packet lasts a multiple of it
    av_channel_layout_default(&parameters->ch_layout, state->Info.channels);
    return parameters;
}

bool TVorbisCodecAudio::EncodeAudio(std::span<const int16_t> samples, TPackets& packets)
{
    if (!state)
        return false;
    constexpr size_t mostFrames = 4096; // the library puts a first piece on the stack
    const auto channels = size_t(state->Info.channels);
    while (const size_t frames = std::min(samples.size() / channels, mostFrames)) {
        float** planes = state->Library.analysis_buffer(&state->Analysis, int(frames));
        if (!planes)
            return false;
        for (size_t channel = 0; channel < channels; channel++) {
            for (size_t i = 0; i < frames; i++)
                planes[channel][i] = float(samples[i * channels + channel]) / 32768;
        }
        if (state->Library.analysis_wrote(&state->Analysis, int(frames)) || !Collect(packets))
            return false;
        samples = samples.subspan(frames * channels);
    }
    return true;
}

bool TVorbisCodecAudio::Finish(TPackets& packets)
{
    return state && !state->Library.analysis_wrote(&state->Analysis, 0) && Collect(packets);
}

bool TVorbisCodecAudio::Collect(TPackets& packets)
{
    const TLibrary& vorbis = state->Library;
    while (vorbis.analysis_blockout(&state->Analysis, &state->Block) == 1) {
        if (vorbis.analysis(&state->Block, nullptr) || vorbis.bitrate_addblock(&state->Block))
            return false;
        for (ogg_packet coded; vorbis.bitrate_flushpacket(&state->Analysis, &coded) == 1;) {
            PacketPtr packet(av_packet_alloc());
            if (!packet || av_new_packet(packet.get(), int(coded.bytes)) < 0)
                return false;
            std::memcpy(packet->data, coded.packet, size_t(coded.bytes));
            packet->pts = packet->dts = std::exchange(state->Granule, coded.granulepos);
            packet->duration = coded.granulepos - packet->pts;
            packet->flags = AV_PKT_FLAG_KEY;
            packets.push_back(std::move(packet));
        }
    }
    return true;
}
