/*
 * Turns Vorbis packets, bare or inside Ogg pages, into sound. Open builds a new TDecoding and
 * looks for the three headers in the format block; for some AVI files it makes them again from the
 * byte rate, and if none are found they may still come in the stream. Decode sends each container
 * packet through TakePages or straight to TakePacket, which gathers sound until it is given to the
 * sink. The synthesis state exists only after the third header, so what touches it asks IsReady
 * first.
 */
#include "codecs/audio/VorbisCodecAudio.h"

#if __has_include(<vorbis/vorbisenc.h>)
#include "codecs/audio/PacketSound.h"
#include "codecs/audio/VorbisLibrary.h"
#include "platform/graph/Formats.h"

#include <algorithm>
#include <functional>

namespace {

constexpr int headerCount = 3;

// The index is the number of channels. https://xiph.org/vorbis/doc/Vorbis_I_spec.html section 4.3.9
const std::vector<uint32_t> speakers[] = {
    {},
    { AV_CH_FRONT_CENTER },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_RIGHT, AV_CH_BACK_LEFT, AV_CH_BACK_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT, AV_CH_BACK_LEFT, AV_CH_BACK_RIGHT },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT, AV_CH_BACK_LEFT, AV_CH_BACK_RIGHT, AV_CH_LOW_FREQUENCY },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT, AV_CH_SIDE_RIGHT, AV_CH_BACK_CENTER,
        AV_CH_LOW_FREQUENCY },
    { AV_CH_FRONT_LEFT, AV_CH_FRONT_CENTER, AV_CH_FRONT_RIGHT, AV_CH_SIDE_LEFT, AV_CH_SIDE_RIGHT, AV_CH_BACK_LEFT,
        AV_CH_BACK_RIGHT, AV_CH_LOW_FREQUENCY },
};

// Wave formats of AVI files. The second and the third kind have their headers in the format, or none at all.
constexpr int acmTags[] = { 0x674F, 0x6750, 0x6751, 0x676F, 0x6770, 0x6771 };
constexpr qsizetype acmBytes = 8; // of its own, before the headers

bool IsAcm(const MediaType& type) { return std::ranges::find(acmTags, WaveTagOf(type)) != std::end(acmTags); }

// What such a file leaves out can be made again from its byte rate, which tells the quality: 0, 0.1, 0.2 ...
constexpr struct {
    uint32_t Rate;
    int Channels;
    uint32_t BytesPerSecond[11];
} qualities[] = {
    { 48000, 2, { 8000, 10000, 12000, 14000, 16000, 20000, 24000, 30000, 32000, 43750, 56250 } },
    { 48000, 1, { 6000, 8000, 9000, 10000, 11000, 12000, 14000, 16000, 18000, 24000, 32000 } },
    { 44100, 2, { 8000, 10000, 12000, 14000, 16000, 20000, 24000, 30000, 32000, 43750, 56250 } },
    { 44100, 1, { 6000, 8000, 9000, 10000, 11000, 12000, 14000, 16000, 18000, 24000, 32000 } },
    { 22050, 2, { 7000, 9000, 10000, 11000, 12000, 14000, 18000, 22000, 24000, 32000, 40000 } },
    { 22050, 1, { 4500, 5250, 6000, 6500, 7000, 8000, 10000, 11000, 12000, 16000, 21000 } },
    { 11025, 2, { 4500, 5500, 6250, 6500, 7000, 8000, 10000, 12000, 14000, 18000, 21000 } },
    { 11025, 1, { 2750, 3250, 3500, 3750, 4000, 4250, 5000, 6000, 7000, 9000, 11000 } },
};

// The place of the byte rate in the row for this rate and number of channels gives the quality:
// 48000 Hz stereo with 16000 bytes is at index 4, so 0.4. An encoder opened with that quality and
// no bit rate writes the headers. The byte rate must match exactly, else the result is empty, and
// FindHeaders then finds nothing.
QByteArray HeadersMadeAgain(const WaveFormat& wave)
{
    for (const auto& row : qualities) {
        const auto found = std::ranges::find(row.BytesPerSecond, wave.nAvgBytesPerSec);
        if (row.Rate != wave.nSamplesPerSec || row.Channels != wave.nChannels || found == std::end(row.BytesPerSecond))
            continue;
        TVorbisCodecAudio encoder;
        encoder.Quality = float(found - row.BytesPerSecond) / 10;
        const auto made = encoder.OpenEncoder(int(row.Rate), row.Channels, 0) ? encoder.Parameters() : nullptr;
        return made ? QByteArray(reinterpret_cast<const char*>(made->extradata), made->extradata_size) : QByteArray();
    }
    return {};
}

// The byte before the name, which tells the kind of header, isn't looked at. The size is asked
// first, so that the slice stays inside the packet.
bool IsHeader(QByteArrayView packet) { return packet.size() > 7 && packet.sliced(1, 6) == "vorbis"; }

} // namespace

struct TVorbisCodecAudio::TDecoding {
    TDecoding()
    {
        if (!Library.IsComplete())
            return;
        Library.vorbis_info_init(&Info);
        Library.vorbis_comment_init(&Comment);
        Library.ogg_sync_init(&Pages);
        Library.ogg_stream_init(&Stream, 0);
    }
    ~TDecoding()
    {
        if (!Library.IsComplete())
            return;
        // These two are set up by the third header only. They go before Info, which Synthesis
        // points to.
        if (IsReady()) {
            Library.vorbis_block_clear(&Block);
            Library.vorbis_dsp_clear(&Synthesis);
        }
        Library.ogg_stream_clear(&Stream);
        Library.ogg_sync_clear(&Pages);
        Library.vorbis_comment_clear(&Comment);
        Library.vorbis_info_clear(&Info);
    }
    // Synthesis points to Info and Block to Synthesis, so a copy would point into the old object,
    // and both would free the same memory.
    TDecoding(const TDecoding&) = delete;

    bool IsReady() const { return Headers == headerCount; }
    void FindHeaders(QByteArrayView bytes); // one behind the other, with anything between them
    bool TakePages(QByteArrayView bytes);   // false: a packet was broken
    bool TakePacket(ogg_packet packet);     // the same
    bool TakePacket(QByteArrayView bytes)
    {
        ogg_packet packet {};
        packet.packet = reinterpret_cast<unsigned char*>(const_cast<char*>(bytes.data()));
        packet.bytes = long(bytes.size());
        return TakePacket(packet);
    }
    bool TakeHeader(ogg_packet packet);

    TVorbisLibrary Library;
    int Headers = 0; // that were read
    vorbis_info Info {};
    vorbis_comment Comment {};
    vorbis_dsp_state Synthesis {};
    vorbis_block Block {};
    // Once set it stays, since a page may go on in a container packet that doesn't begin with
    // "OggS".
    bool HasPages = false; // the packets of the container are pieces of an Ogg stream
    ogg_sync_state Pages {};
    ogg_stream_state Stream {};
    TPacketSound Sound;
};

// Each header goes in with all the bytes behind it, as its end isn't known here. The next search
// starts from the header just taken, so the order must be 1, 3, 5, and a missing or refused one
// ends it.
void TVorbisCodecAudio::TDecoding::FindHeaders(QByteArrayView bytes)
{
    for (const char* begin : { "\1vorbis", "\3vorbis", "\5vorbis" }) {
        const qsizetype at = bytes.indexOf(QByteArrayView(begin));
        if (at < 0 || !TakePacket(bytes = bytes.sliced(at)))
            return;
    }
}

// Pages may be cut anywhere: what isn't whole yet stays in Pages and Stream until the next call. A
// broken packet makes the result false, but those behind it are still taken.
bool TVorbisCodecAudio::TDecoding::TakePages(QByteArrayView bytes)
{
    char* buffer = Library.ogg_sync_buffer(&Pages, long(bytes.size()));
    if (!buffer)
        return false;
    std::ranges::copy(bytes, buffer);
    Library.ogg_sync_wrote(&Pages, long(bytes.size()));
    bool isFine = true;
    ogg_page page;
    while (const int found = Library.ogg_sync_pageout(&Pages, &page)) {
        if (found < 0) // bytes were skipped
            continue;
        // Stream refuses pages of another serial number than its own, and it starts with 0. The
        // reset also drops what was left of a packet from the stream before.
        if (const int serial = Library.ogg_page_serialno(&page); serial != Stream.serialno)
            Library.ogg_stream_reset_serialno(&Stream, serial);
        Library.ogg_stream_pagein(&Stream, &page);
        ogg_packet packet;
        while (const int taken = Library.ogg_stream_packetout(&Stream, &packet)) {
            if (taken > 0)
                isFine &= TakePacket(packet);
        }
    }
    return isFine;
}

bool TVorbisCodecAudio::TDecoding::TakePacket(ogg_packet packet)
{
    // Headers that are repeated after the third are passed over, and count as fine.
    if (IsHeader({ packet.packet, packet.bytes }))
        return IsReady() || TakeHeader(packet);
    packet.granulepos = -1; // the end is cut as the container says
    packet.e_o_s = 0;
    if (!IsReady() || Library.vorbis_synthesis(&Block, &packet) != 0
        || Library.vorbis_synthesis_blockin(&Synthesis, &Block) != 0)
        return false;
    float** samples = nullptr;
    while (const int count = Library.vorbis_synthesis_pcmout(&Synthesis, &samples)) {
        std::vector<TSpeakerPlane> planes;
        for (int channel = 0; channel < Info.channels; channel++) {
            // The table ends at eight channels; with more, each plane gets 0 for its speaker.
            const bool isKnown = size_t(Info.channels) < std::size(speakers);
            planes.push_back({ samples[channel], isKnown ? speakers[Info.channels][size_t(channel)] : 0 });
        }
        Sound.Append(int(Info.rate), planes, size_t(count));
        // The samples lie in the library's own buffer, so they are appended before they are marked
        // as read. Without this call the same ones would come again, and the loop wouldn't end.
        Library.vorbis_synthesis_read(&Synthesis, count);
    }
    return true;
}

bool TVorbisCodecAudio::TDecoding::TakeHeader(ogg_packet packet)
{
    // The library takes the first header only with this mark, and bare packets don't bring it.
    packet.b_o_s = Headers == 0;
    if (Library.vorbis_synthesis_headerin(&Info, &Comment, &packet) != 0)
        return false;
    if (Headers + 1 < headerCount) {
        Headers++;
        return true;
    }
    // The count stays at two here, so IsReady is false and the destructor leaves Synthesis and
    // Block alone.
    if (Library.vorbis_synthesis_init(&Synthesis, &Info) != 0)
        return false;
    Library.vorbis_block_init(&Synthesis, &Block);
    Headers++;
    return true;
}

bool TVorbisCodecAudio::Open(int codecId, const MediaType& type)
{
    const auto made = std::make_shared<TDecoding>();
    if (codecId != audioVorbis || !made->Library.IsComplete())
        return false;
    const QByteArrayView block(type.format);
    const auto* wave = IsAcm(type) ? type.As<WaveFormat>() : nullptr;
    const qsizetype pages = block.indexOf("OggS");
    if (pages >= 0)
        (void)made->TakePages(block.sliced(pages));
    else
        made->FindHeaders(block);
    const bool isBare = wave && block.size() <= qsizetype(sizeof(WaveFormat)) + acmBytes;
    if (isBare)
        made->FindHeaders(HeadersMadeAgain(*wave));
    // A page cut off at the end of the format block would otherwise be joined to the first bytes
    // of the stream.
    made->Library.ogg_sync_reset(&made->Pages);
    // Only the first kind of wave format has its headers in the stream. Damaged ones never come again.
    const bool mayFollow = !wave || wave->wFormatTag == 0x674F || wave->wFormatTag == 0x676F;
    if (!made->IsReady() && (made->Headers > 0 || !mayFollow))
        return false;
    // Only now is the former state replaced; an Open that fails leaves it as it was.
    decoding = made;
    return true;
}

bool TVorbisCodecAudio::Decode(const AVPacket* packet, ISoundSink& sink)
{
    if (!decoding || !packet || packet->size <= 0)
        return decoding != nullptr;
    const QByteArrayView bytes(packet->data, packet->size);
    decoding->HasPages |= bytes.startsWith("OggS");
    const bool isFine = decoding->HasPages ? decoding->TakePages(bytes) : decoding->TakePacket(bytes);
    // Nothing is made of the first packet, and what it says to skip is no more than that.
    if (!decoding->Sound.IsEmpty())
        decoding->Sound.Give(*packet, sink);
    return isFine;
}

// The headers are kept, since they may have been in the format and wouldn't come again. What the
// last block left for overlapping goes, so the next packet gives no sound by itself.
void TVorbisCodecAudio::Flush()
{
    if (!decoding)
        return;
    if (decoding->IsReady())
        decoding->Library.vorbis_synthesis_restart(&decoding->Synthesis);
    decoding->Library.ogg_sync_reset(&decoding->Pages);
    decoding->Library.ogg_stream_reset(&decoding->Stream);
    decoding->Sound.Reset();
}

#else // the library was missing when the player was built

bool TVorbisCodecAudio::Open(int, const MediaType&) { return false; }
bool TVorbisCodecAudio::Decode(const AVPacket*, ISoundSink&) { return false; }
void TVorbisCodecAudio::Flush() { }

#endif
