/*
 * Wraps frames of AC-3 and DTS into bursts that travel like 16-bit stereo, and encodes plain sound
 * to AC-3 for the same path. BurstOf does the wrapping for both uses. TReceiverEncoder turns each
 * block into 16-bit samples, gives them to its encoder and wraps the packets that come out; since
 * the encoder may hold sound back, Finish must be called for the last bursts.
 */
#include "codecs/filters/AudioBursts.h"

#include "codecs/audio/BaseAudioCodec.h"
#include "codecs/audio/LibAVCodecAudio.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "platform/graph/Formats.h"

#include <QtEndian>

#include <bit>

namespace {

constexpr uint16_t spdifTag = 0x92;
constexpr int frameBytes = 4, headerBytes = 8;

TBurstData DataOf(int codecId, int samples)
{
    if (codecId == audioAc3)
        return Ac3Data;
    // A DTS frame of any other length counts as 2048.
    return samples == 512 ? Dts512Data : samples == 1024 ? Dts1024Data : Dts2048Data;
}

} // namespace

MediaType BurstTypeOf(int sampleRate, TBurstData data)
{
    const uint16_t number = data;
    // Reserves two bytes behind the WaveFormat, where the kind of data is written below.
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, MEDIASUBTYPE_PCM, sizeof number);
    *type.Edit<WaveFormat>() = { spdifTag, 2, uint32_t(sampleRate), uint32_t(sampleRate * frameBytes), frameBytes, 16,
        sizeof number };
    qToLittleEndian(number, type.format.data() + sizeof(WaveFormat));
    type.sampleSize = 6144;
    return type;
}

std::optional<TAudioBurst> BurstOf(int codecId, QByteArrayView frame)
{
    const auto header = codecId == audioDts ? ParseDTSHeader(frame) : ParseAC3Header(frame);
    if (!header || !header->SampleRate || header->Length > frame.size())
        return {};
    // An AC-3 frame of 1536 samples gets 6144 bytes. At 1792 bytes it leaves room for the
    // preamble, and zeros fill the rest.
    const qsizetype size = header->Samples * frameBytes;
    // A frame that fills its time alone goes without a preamble, as DTS does on a CD.
    const qsizetype preamble = header->Length + headerBytes <= size ? headerBytes : 0;
    if (header->Length + preamble > size)
        return {};
    TAudioBurst burst { DataOf(codecId, header->Samples), header->SampleRate, header->Samples, QByteArray(size, '\0') };
    if (preamble) {
        // The last word is the frame's length in bits: 1792 bytes give 14336.
        const uint16_t words[] = { 0xF872, 0x4E1F, burst.Data, uint16_t(header->Length * 8) };
        qToLittleEndian<uint16_t>(words, std::size(words), burst.Bytes.data());
    }
    // The stream's words have their high byte first.
    char* const payload = burst.Bytes.data() + preamble;
    qbswap<2>(frame.data(), header->Length / 2, payload);
    // The odd byte is the high half of its word, so it goes one place further: byte 4 of 5 lands
    // at 5, and 4 stays zero.
    if (header->Length % 2)
        payload[header->Length] = frame[header->Length - 1];
    return burst;
}

// ---- encoding -------------------------------------------------------------------------------------

static std::vector<TAudioBurst> BurstsOf(const TPackets& packets)
{
    std::vector<TAudioBurst> bursts;
    for (const PacketPtr& packet : packets) {
        if (auto burst = BurstOf(audioAc3, { reinterpret_cast<const char*>(packet->data), packet->size }))
            bursts.push_back(std::move(*burst));
    }
    return bursts;
}

bool TReceiverEncoder::Takes(uint32_t speakers)
{
    const AVCodec* ac3 = avcodec_find_encoder(AV_CODEC_ID_AC3);
    return ac3
        && std::ranges::any_of(ChannelLayoutsOf(*ac3), [&](const auto& layout) { return layout.u.mask == speakers; });
}

TReceiverEncoder::TReceiverEncoder(uint32_t speakers, int bitRateIndex, Time start)
    : Speakers(speakers)
    , BitRateIndex(bitRateIndex)
    , start(start)
{
    static constexpr int rates[] = { 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384, 448, 512, 576,
        640 };
    // An index outside the table, negative ones included, gives 640 kbit/s; 15 gives 448.
    const int rate = size_t(bitRateIndex) < std::size(rates) ? rates[bitRateIndex] : 640;
    auto ac3 = std::make_unique<TLibAVCodecAudio>(AV_CODEC_ID_AC3);
    ac3->Speakers = speakers;
    if (ac3->OpenEncoder(Rate, std::popcount(speakers), rate * 1000))
        encoder = std::move(ac3);
}

TReceiverEncoder::~TReceiverEncoder() = default;

// Counts what was given, not what came out: 96000 frames end two seconds after the start.
Time TReceiverEncoder::End() const { return start + av_rescale(given, second, Rate); }

std::vector<TAudioBurst> TReceiverEncoder::Encode(TSoundBlock& block)
{
    TPackets packets;
    // Must precede Samples<int16_t>, which reads the block as 16-bit.
    block.ConvertTo(br16BitInteger);
    // Counted even without an encoder, so End keeps pace with the sound.
    given += int64_t(block.Frames());
    if (encoder)
        (void)encoder->EncodeAudio(block.Samples<int16_t>(), packets); // what fails is left out
    return BurstsOf(packets);
}

std::vector<TAudioBurst> TReceiverEncoder::Finish()
{
    TPackets packets;
    if (encoder)
        (void)encoder->Finish(packets);
    return BurstsOf(packets);
}
