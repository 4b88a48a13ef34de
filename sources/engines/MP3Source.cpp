/*
 * Plays files with exactly one sound stream whose codec belongs to the class identifier.
 * NextPacket fetches compressed packets, from the parser where one was opened and otherwise from
 * the container. The decoder turns them into pieces of samples that wait in `ready` until Read
 * hands them out one by one. Seek empties that queue and restarts the decoder, so nothing from the
 * old place comes out after it. CheckContents must have made the decoder before Seek or Read is
 * called.
 */
#include "sources/engines/MP3Source.h"

#include "demux/Parsers.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/PatientFile.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Log.h"

#include <algorithm>

namespace {

constexpr Guid anyStream = GUID_NULL;

struct TFormat {
    Guid ClassId;
    Guid Input; // the subtype of a reader's bytes
    std::initializer_list<AVCodecID> Codecs;
};

const TFormat formats[] = {
    { CLSID_MP3Source, MEDIASUBTYPE_MPEG1Audio, { AV_CODEC_ID_MP3, AV_CODEC_ID_MP2, AV_CODEC_ID_MP1 } },
    { CLSID_OggSource, "{D2855FA9-61A7-4DB0-B979-71F297C17A04}"_guid,
        { AV_CODEC_ID_VORBIS, AV_CODEC_ID_OPUS, AV_CODEC_ID_FLAC, AV_CODEC_ID_SPEEX } },
    { CLSID_AacSource, anyStream, { AV_CODEC_ID_AAC } },
    { CLSID_FlacSource, anyStream, { AV_CODEC_ID_FLAC } },
    { CLSID_MusepackSource, anyStream, { AV_CODEC_ID_MUSEPACK7, AV_CODEC_ID_MUSEPACK8 } },
    { CLSID_MonkeySource, anyStream, { AV_CODEC_ID_APE } },
    { CLSID_TtaSource, SubtypeOf("TTA1"), { AV_CODEC_ID_TTA } },
    { CLSID_AlacSource, anyStream, { AV_CODEC_ID_ALAC } },
    { CLSID_WavPackSource, anyStream, { AV_CODEC_ID_WAVPACK } },
};

const TFormat* FormatOf(const Guid& classId)
{
    const auto* found = std::ranges::find(formats, classId, &TFormat::ClassId);
    return found == std::end(formats) ? nullptr : found;
}

} // namespace

TMP3Source::TMP3Source(const Guid& classId)
    : TEngineSource(classId, { .Picture = "Picture", .Sound = "Output" })
{
}

TMP3Source::~TMP3Source() { Halt(); }

Result TMP3Source::Load(const QString& name, const MediaType* type)
{
    return IsWebAddress(name) ? E_FAIL : TEngineSource::Load(name, type); // a server must not be asked twice
}

bool TMP3Source::AcceptsInput(const MediaType& type) const
{
    const TFormat* format = FormatOf(ClassId());
    return TEngineSource::AcceptsInput(type) && format && (format->Input == anyStream || format->Input == type.subtype);
}

Result TMP3Source::CheckContents()
{
    const auto pin = std::dynamic_pointer_cast<Pin>(reader);
    const auto file = pin ? Query<IReadsFile>(&pin->filter) : nullptr;
    // A reader that is no pin, or whose filter doesn't offer IReadsFile, counts as at rest. Only a
    // file that reports a kind other than Plain is refused.
    const bool isAtRest = !file || file->FileKind() == PatientFile::Kind::Plain;
    const TFormat* format = FormatOf(ClassId());
    const auto streams = container->Streams();
    if (!isAtRest || !format || streams.size() != 1 || container->SongTypes()
        || std::ranges::count(format->Codecs, streams[0]->codecpar->codec_id) == 0)
        return E_FAIL;
    if (ClassId() == CLSID_MP3Source)
        OpenParser();
    // The time base must be that of the packets which NextPacket will deliver: graph time from the
    // parser, the stream's own from the container.
    decoder = std::make_unique<TMP3Decoder>(*streams[0], parser ? graphTime : streams[0]->time_base);
    if (*decoder && parser)
        decoder->Restart(0); // what an encoder has put before it is none of the music
    return *decoder ? S_OK : E_FAIL;
}

void TMP3Source::OpenParser()
{
    if (!reader->CanSeek())
        return; // it would take what a server has still to send for the end; the container waits
    try {
        parser = TSplitterPart::Open(reader, FindParser(CLSID_MpegAudioParser)->Probe);
    } catch (const std::exception&) {
        return; // the container reads it
    }
    if (!parser || !parser->Context().Audio()) {
        parser.reset();
        return;
    }
    parser->Select(-1, parser->Context().AudioQueue.StreamId, false);
    // Both start equal, so NextPacket reports a length only once the parser has changed its mind.
    duration = statedLength = parser->Context().Duration;
}

void TMP3Source::Close()
{
    TEngineSource::Close();
    decoder.reset();
    parser.reset();
    ready.clear();
    hasEnded = isCutOff = false;
}

std::vector<MediaType> TMP3Source::TypesOfStream(int) const
{
    return decoder ? decoder->Types() : std::vector<MediaType>();
}

std::optional<Time> TMP3Source::Seek(Time target, bool, std::vector<Packet>& earlier)
{
    ready.clear();
    hasEnded = isCutOff = false;
    // For a lossy codec and a target of 10 seconds, reading begins at 9.5. The decoder warms up on
    // that half second and Restart has it left out. Near the beginning the start is held at 0.
    const Time start = std::max<Time>(target - decoder->LeadIn(), 0);
    // FFmpeg takes the seek table of these files for one that begins a block later.
    const bool isMisled = container->Streams()[0]->codecpar->codec_id == AV_CODEC_ID_MUSEPACK8;
    std::optional<Time> reached;
    try {
        reached = parser ? parser->Seek(start, false) : TEngineSource::Seek(isMisled ? 0 : start, false, earlier);
    } catch (const std::exception&) {
        // The first read tries again.
    }
    // The target counts from the beginning of the file, but the packets' times may not: the
    // container's begin at StartTime, the parser's at 0. This is done even if the seek failed, as
    // the codec still holds the old place.
    decoder->Restart(Zero() + target);
    if (isMisled)
        SkipTo(start);
    return reached ? std::optional(target) : reached; // every sample can be the first
}

void TMP3Source::SkipTo(Time start)
{
    const auto timeOf = [this](const AVPacket& packet) { return container->TimeOf(packet); };
    // Holds one packet back, since only the time of the next shows that the current one covers the
    // start. With packets at 0, 1 and 2 seconds and a start of 1.5, the first is dropped and the
    // other two are decoded, as both have been read by then. At the end of the file the last
    // packet is decoded alone.
    for (PacketPtr packet = NextPacket(); packet;) {
        PacketPtr next = NextPacket();
        if (!next || timeOf(*next) > start) {
            decoder->Decode(packet.get(), ready);
            if (next)
                decoder->Decode(next.get(), ready);
            return;
        }
        packet = std::move(next);
    }
}

PacketPtr TMP3Source::NextPacket()
{
    // Null stands for the end as well as for a failure; with the parser, isCutOff tells them apart
    // and keeps Read from asking again before a seek or Close.
    if (!parser)
        return TEngineSource::Read().bytes;
    try {
        const auto read = parser->Read();
        if (const Time length = parser->Context().Duration; length != std::exchange(statedLength, length))
            ChangeDuration(length);
        PacketPtr packet(read ? av_packet_alloc() : nullptr);
        if (!packet || av_new_packet(packet.get(), int(read->Packet.Data.size())) < 0)
            return nullptr;
        std::memcpy(packet->data, read->Packet.Data.constData(), size_t(packet->size));
        packet->time_base = graphTime;
        packet->pts = packet->dts = read->Packet.Start.value_or(AV_NOPTS_VALUE);
        packet->duration = read->Packet.Duration;
        // A packet from 10,000 to 10,024 ms with 10 ms to cut ends at 10,014. One without a cut
        // clears the limit, which would otherwise silence all that follows.
        const Time end = read->Packet.Start.value_or(0) + read->Packet.Duration - read->Packet.CutAtEnd;
        decoder->EndAt(read->Packet.CutAtEnd > 0 ? std::optional(end) : std::nullopt); // another song may follow
        return packet;
    } catch (const std::exception& error) {
        Log("Can't read on: ", error.what());
        isCutOff = true;
        return nullptr;
    }
}

bool TMP3Source::LookForMore(Time lastEnd)
{
    if (!parser)
        return TEngineSource::LookForMore(lastEnd);
    try {
        return parser->GoOn();
    } catch (const std::exception&) {
        return false;
    }
}

TMP3Source::Packet TMP3Source::Read()
{
    while (ready.empty()) {
        const PacketPtr packet = isCutOff ? nullptr : NextPacket();
        // The first null still goes to the decoder, to fetch what it holds back. Only a second one
        // in a row ends the stream. A packet that arrives later clears the flag, so reading can
        // resume in a file that has grown.
        if (!packet && std::exchange(hasEnded, true))
            return {};
        hasEnded = !packet;
        decoder->Decode(packet.get(), ready);
    }
    TMP3Decoder::TFrame frame = std::move(ready.front());
    ready.pop_front();
    return { std::move(frame.Samples), Zero(), true, std::move(frame.Types) };
}
