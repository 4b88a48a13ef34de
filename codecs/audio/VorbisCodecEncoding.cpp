/*
 * Encodes interleaved 16-bit samples into Vorbis packets. OpenEncoder sets up the analysis and
 * keeps the three headers, which Parameters hands out as extradata. EncodeAudio feeds the samples
 * in pieces, and after each one Collect takes out the packets that are ready and times them by a
 * running position. Finish comes last: it tells the library that the sound has ended and collects
 * the rest. Until OpenEncoder has succeeded there is no state, and these calls fail.
 */
#include "codecs/audio/VorbisCodecAudio.h"

#if __has_include(<vorbis/vorbisenc.h>)
#include "codecs/audio/VorbisLibrary.h"

#include <cstring>

namespace {

// The three headers in one piece, as containers take them: their number less one, the laced lengths of all but the
// last, and their bytes.
QByteArray Laced(const ogg_packet (&headers)[3])
{
    QByteArray laced(1, 2);
    // A length is as many bytes of 255 as fit into it, and then the rest: 600 becomes 255, 255,
    // 90. The rest is written even if it is 0, as with 510, because a byte below 255 ends the
    // number.
    for (const ogg_packet& header : std::span(headers).first(2))
        laced += QByteArray(header.bytes / 255, '\xFF') + char(header.bytes % 255);
    for (const ogg_packet& header : headers)
        laced.append(reinterpret_cast<const char*>(header.packet), header.bytes);
    return laced;
}

} // namespace

struct TVorbisCodecAudio::TEncoding {
    ~TEncoding()
    {
        if (!Library.IsComplete())
            return;
        Library.vorbis_block_clear(&Block);
        Library.vorbis_dsp_clear(&Analysis);
        Library.vorbis_info_clear(&Info);
    }

    TVorbisLibrary Library;
    // OpenEncoder can give up before the library has set these up, and the destructor clears them
    // all the same, so they must begin as zeros.
    vorbis_info Info {};
    vorbis_dsp_state Analysis {};
    vorbis_block Block {};
    QByteArray Headers;
    int Padding = 0;     // the first packet decodes to nothing, and is counted as half a short block
    int64_t Granule = 0; // where the last packet ended
};

bool TVorbisCodecAudio::TakesRate(int sampleRate) const { return sampleRate >= 8000 && sampleRate <= 50'000; }

bool TVorbisCodecAudio::OpenEncoder(int sampleRate, int channels, int bitsPerSecond)
{
    encoding.reset();
    const auto made = std::make_shared<TEncoding>();
    const TVorbisLibrary& library = made->Library;
    vorbis_info* info = &made->Info;
    if (!library.IsComplete() || channels < 1 || channels > 2)
        return false;

    library.vorbis_info_init(info);
    const int refusal = bitsPerSecond > 0
        ? library.vorbis_encode_setup_managed(info, channels, sampleRate, -1, bitsPerSecond, -1)
        : library.vorbis_encode_setup_vbr(info, channels, sampleRate, Quality);
    // Taking the rate management away leaves the bit rate as a mere choice of quality. That has to
    // happen between the setup and vorbis_encode_setup_init, which fixes the settings. Each call
    // returns 0 if it went well, so the first failure ends the chain.
    if (refusal
        || (bitsPerSecond > 0 && !IsAverageBitRate && library.vorbis_encode_ctl(info, OV_ECTL_RATEMANAGE2_SET, nullptr))
        || library.vorbis_encode_setup_init(info) || library.vorbis_analysis_init(&made->Analysis, info)
        || library.vorbis_block_init(&made->Analysis, &made->Block))
        return false;

    vorbis_comment comment;
    ogg_packet headers[3];
    library.vorbis_comment_init(&comment);
    library.vorbis_comment_add_tag(&comment, "ENCODER", "Vantorel");
    const bool hasHeaders =
        !library.vorbis_analysis_headerout(&made->Analysis, &comment, headers, headers + 1, headers + 2);
    library.vorbis_comment_clear(&comment);
    if (!hasHeaders)
        return false;
    // The packets point into memory of the analysis state, so their bytes are copied into one
    // array that lasts.
    made->Headers = Laced(headers);
    made->Padding = library.vorbis_info_blocksize(info, 0) / 2;
    // With a short block of 256 samples the padding is 128, and the first packet gets the time
    // -128.
    made->Granule = -made->Padding;
    encoding = made;
    return true;
}

ParametersPtr TVorbisCodecAudio::Parameters() const
{
    ParametersPtr parameters(encoding ? avcodec_parameters_alloc() : nullptr);
    if (!parameters)
        return nullptr;
    const auto size = size_t(encoding->Headers.size());
    // libavcodec wants zeroed bytes behind the extradata, and frees it with its own function, so
    // it must come from its own allocator.
    parameters->extradata = static_cast<uint8_t*>(av_mallocz(size + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!parameters->extradata)
        return nullptr;
    std::memcpy(parameters->extradata, encoding->Headers.constData(), size);
    parameters->extradata_size = int(size);
    parameters->codec_type = AVMEDIA_TYPE_AUDIO;
    parameters->codec_id = AV_CODEC_ID_VORBIS;
    parameters->sample_rate = int(encoding->Info.rate);
    parameters->bit_rate = std::max(encoding->Info.bitrate_nominal, 0L);
    parameters->initial_padding = encoding->Padding;
    parameters->frame_size = encoding->Padding; // every packet lasts a multiple of it
    av_channel_layout_default(&parameters->ch_layout, encoding->Info.channels);
    return parameters;
}

bool TVorbisCodecAudio::EncodeAudio(std::span<const int16_t> samples, TPackets& packets)
{
    if (!encoding)
        return false;
    constexpr size_t mostFrames = 4096; // the library puts a first piece on the stack
    const auto channels = size_t(encoding->Info.channels);
    // 10000 frames go in as 4096, 4096 and 1808. Samples that don't fill a last frame are dropped.
    while (const size_t frames = std::min(samples.size() / channels, mostFrames)) {
        float** planes = encoding->Library.vorbis_analysis_buffer(&encoding->Analysis, int(frames));
        if (!planes)
            return false;
        for (size_t channel = 0; channel < channels; channel++) {
            for (size_t i = 0; i < frames; i++)
                planes[channel][i] = float(samples[i * channels + channel]) / 32768;
        }
        if (encoding->Library.vorbis_analysis_wrote(&encoding->Analysis, int(frames)) || !Collect(packets))
            return false;
        samples = samples.subspan(frames * channels);
    }
    return true;
}

bool TVorbisCodecAudio::Finish(TPackets& packets)
{
    // Zero samples mark the end of the sound. An empty span given to EncodeAudio doesn't do that,
    // as its loop never runs.
    return encoding && !encoding->Library.vorbis_analysis_wrote(&encoding->Analysis, 0) && Collect(packets);
}

bool TVorbisCodecAudio::Collect(TPackets& packets)
{
    const TVorbisLibrary& library = encoding->Library;
    while (library.vorbis_analysis_blockout(&encoding->Analysis, &encoding->Block) == 1) {
        if (library.vorbis_analysis(&encoding->Block, nullptr) || library.vorbis_bitrate_addblock(&encoding->Block))
            return false;
        // The rate management may hold a packet back and let it go later, so one block can give
        // none here, or more than one.
        for (ogg_packet coded; library.vorbis_bitrate_flushpacket(&encoding->Analysis, &coded) == 1;) {
            PacketPtr packet(av_packet_alloc());
            if (!packet || av_new_packet(packet.get(), int(coded.bytes)) < 0)
                return false;
            std::memcpy(packet->data, coded.packet, size_t(coded.bytes));
            // A packet begins where the one before it ended: after an end at 448, one that ends at
            // 1024 gets the time 448 and the duration 576.
            packet->pts = packet->dts = std::exchange(encoding->Granule, coded.granulepos);
            packet->duration = coded.granulepos - packet->pts;
            packet->flags = AV_PKT_FLAG_KEY;
            packets.push_back(std::move(packet));
        }
    }
    return true;
}

#else // the library was missing when the player was built

bool TVorbisCodecAudio::TakesRate(int) const { return false; }
bool TVorbisCodecAudio::OpenEncoder(int, int, int) { return false; }
ParametersPtr TVorbisCodecAudio::Parameters() const { return nullptr; }
bool TVorbisCodecAudio::EncodeAudio(std::span<const int16_t>, TPackets&) { return false; }
bool TVorbisCodecAudio::Finish(TPackets&) { return false; }

#endif
