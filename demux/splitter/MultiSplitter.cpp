#include "demux/splitter/MultiSplitter.h"

#include "demux/Parsers.h"
#include "demux/TrackTypes.h"
#include "demux/foreign/ForeignParser.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/ServerAnswer.h"
#include "platform/filters/AddressReader.h"
#include "platform/filters/FileReader.h"
#include "platform/filters/Packets.h"
#include "platform/filters/SoundNames.h"
#include "platform/graph/FilterGraph.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"

namespace {

using enum TSplitterPart::TKind;

QString NameOf(const TDemuxTrack& track, const char* kind, int ordinal)
{
    return kind + (track.Name.isEmpty() ? ' ' + QString::number(ordinal) : '/' + track.Name);
}

QString NameOf(const TDemuxVideoTrack& track, int ordinal) { return NameOf(track, "Video", ordinal); }

QString NameOf(const TDemuxSubtitleTrack& track, int ordinal) { return NameOf(track, "Subtitle", ordinal); }

QString NameOf(const TDemuxAudioTrack& track, int ordinal)
{
    if (!track.Name.isEmpty())
        return NameOf(track, "Audio", ordinal);
    QString tag = QString::number(ordinal);
    for (const auto& [codec, name] :
        { std::pair(ac3Codec, "AC3"), { dtsCodec, "DTS" }, { lpcmCodec, "LPCM" }, { aacCodec, "AAC" } }) {
        if (track.CodecId == codec)
            tag = name;
    }
    const WaveFormat wave = track.Wave();
    return SoundName(tag, int(wave.nSamplesPerSec), wave.nChannels);
}

// Whether one decoder will do for both.
bool CompareTracks(const TDemuxContext& a, const TDemuxContext& b)
{
    const auto picture = [](const TDemuxVideoTrack* track) {
        const BitmapInfoHeader bitmap = track ? track->Bitmap() : BitmapInfoHeader {};
        return std::array<int64_t, 3> { bitmap.biWidth, bitmap.biHeight, bitmap.biCompression };
    };
    const auto sound = [](const TDemuxAudioTrack* track) {
        const WaveFormat wave = track ? track->Wave() : WaveFormat {};
        // The block of these is just as long as the file's first frame happens to be.
        constexpr uint32_t framed[] = { mpegAudioCodec, mp3Codec, aacCodec, ac3Codec, dtsCodec };
        const int block = std::ranges::count(framed, wave.wFormatTag) ? 0 : wave.nBlockAlign;
        return std::array<int64_t, 4> { wave.wFormatTag, wave.nChannels, wave.nSamplesPerSec, block };
    };
    const auto turned = [](const TDemuxVideoTrack* track) { return track ? track->Turned : Orientation {}; };
    return picture(a.Video()) == picture(b.Video()) && turned(a.Video()) == turned(b.Video())
        && sound(a.Audio()) == sound(b.Audio());
}

// An event of a script begins with its number, by which it is known when it comes again. Each file counts from 0.
QByteArray Renumbered(const QByteArray& event, size_t part)
{
    constexpr int64_t inOnePart = 1'000'000;
    const qsizetype comma = std::max<qsizetype>(event.indexOf(','), 0);
    return QByteArray::number(qlonglong(event.first(comma).toInt() + int64_t(part) * inOnePart)) + event.sliced(comma);
}

// The reader that brings a parser the bytes of an address. Others get them at their input.
Guid ReaderForAddress(const TParserTraits& parser, const TServerAnswer* server)
{
    if (parser.AddressReader != GUID_NULL || !server || server->Length > 0)
        return parser.AddressReader;
    const QByteArray& type = server->Type;
    const bool isItsStation = (!type.isEmpty() && QByteArray(parser.StationTypes).split(' ').contains(type))
        || (*parser.StationMark && server->Start.contains(parser.StationMark));
    return isItsStation ? CLSID_StreammingReader : GUID_NULL;
}

} // namespace

TMultiSplitter::TMultiSplitter(const Guid& classId, TFilterContext context)
    : classId(classId)
    , parserKind(FindParser(classId))
    , context(std::move(context))
{
}

TMultiSplitter::~TMultiSplitter() { Halt(); }

// Behind a reader, it is that which has the file.
std::shared_ptr<Object> TMultiSplitter::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IFileSourceFilter) && Input().IsConnected() ? nullptr : Shared();
}

// ---- opening --------------------------------------------------------------------------------------

std::shared_ptr<FileReader> TMultiSplitter::OpenFile(const QString& name)
{
    const auto entry = LookAt(name);
    if (!entry || entry->IsFolder || entry->Size <= 0) // a pipe has no size, and what is read of it would be lost
        return nullptr;
    const auto reader = sharedReader ? std::exchange(sharedReader, {}) : std::make_shared<FileReader>();
    return MayWaitFor(reader) && reader->Load(name) == S_OK ? reader : nullptr;
}

std::shared_ptr<IAsyncReader> TMultiSplitter::OpenAddress(const QString& address)
{
    const Guid reader = parserKind ? ReaderForAddress(parserKind->Traits, context.Server.get()) : GUID_NULL;
    server = IsWebAddress(address) && reader != GUID_NULL ? CreateBuiltInFilter({ reader, context }) : nullptr;
    const bool isOpen =
        server && MayWaitFor(Query<IInterruptible>(server)) && Query<IFileSourceFilter>(server)->Load(address) == S_OK;
    return isOpen ? Query<IAsyncReader>(OutputsOf(*server).front()) : nullptr;
}

// False: there is no more time for it.
bool TMultiSplitter::MayWaitFor(std::shared_ptr<IInterruptible> reader)
{
    std::lock_guard hold(readerLock);
    if (!isInterrupted)
        readers.push_back(std::move(reader));
    return !isInterrupted;
}

void TMultiSplitter::Interrupt()
{
    std::lock_guard hold(readerLock);
    isInterrupted = true;
    for (const auto& reader : readers)
        reader->Interrupt();
}

std::unique_ptr<TSplitterPart> TMultiSplitter::OpenPart(
    std::shared_ptr<IAsyncReader> reader, const Guid& parser, QString& whyNot)
{
    const TParserKind* kind = FindParser(parser);
    if (!kind || !reader->CanSeek() || std::dynamic_pointer_cast<IAddress>(reader))
        return nullptr;
    const auto pin = std::dynamic_pointer_cast<Pin>(reader);
    const auto file = pin ? Query<IReadsFile>(&pin->filter) : nullptr;
    try {
        if (file && file->FileKind() == PatientFile::Kind::PipeOrDevice)
            return nullptr;
        if (file && file->FileKind() == PatientFile::Kind::BeingWritten && !kind->Traits.ReadsGrowingFiles)
            throw EHandOver("another program is writing it");
        return TSplitterPart::Open(reader, isForeign ? ProbeForeignFile : kind->Probe, !parts.empty());
    } catch (const EHandOver& reason) {
        if (takesAll && parts.empty() && !std::exchange(isForeign, true))
            return OpenPart(reader, parser, whyNot);
        whyNot = QString::fromUtf8(reason.what());
    } catch (const EReadFailed& error) {
        Log("Can't open the file: ", error.what()); // the machine's splitter will say what is wrong
    }
    return nullptr;
}

Result TMultiSplitter::Take(std::shared_ptr<IAsyncReader> reader)
{
    RemovePins();
    Close();
    handedOver.clear();
    auto part = reader ? OpenPart(std::move(reader), classId, handedOver) : nullptr;
    if (!part)
        return E_FAIL;
    part->Context().OnTitle = [this](const QString& text) { NoteTitle(text); };
    parts.push_back({ std::move(part), fileName, 0 });
    BuildOutputPins();
    return S_OK;
}

void TMultiSplitter::NoteTitle(const QString& text)
{
    {
        std::lock_guard hold(titleLock);
        title = text.trimmed();
    }
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_TITLE_CHANGED });
}

QString TMultiSplitter::StreamTitle() const
{
    std::lock_guard hold(titleLock);
    return title;
}

Result TMultiSplitter::Load(const QString& name, const MediaType*)
{
    fileName = name;
    const auto file = OpenFile(name);
    return Take(file ? Query<IAsyncReader>(&file->Output()) : OpenAddress(name));
}

// A splitter that has opened a file by itself has no use for its input.
bool TMultiSplitter::AcceptsInput(const MediaType& type) const
{
    return fileName.isEmpty() && type.major == MEDIATYPE_Stream
        && (!parserKind || parserKind->Traits.OnlyInput == GUID_NULL || type.subtype == parserKind->Traits.OnlyInput);
}

Result TMultiSplitter::Open(std::shared_ptr<IAsyncReader> reader)
{
    return Take(std::move(reader)) == S_OK ? S_OK : E_UNEXPECTED;
}

void TMultiSplitter::Close()
{
    parts.clear();
    streams.clear();
    fonts.clear();
    playing = 0;
    isSeekable = false;
}

int TMultiSplitter::LoadFileList(const QStringList& files, bool forceTry, bool& changed)
{
    changed = false;
    if (parts.size() != 1 || !isSeekable)
        return 0;
    for (const QString& name : files.mid(1)) {
        const Guid parser = forceTry ? ParserOfContainer(DetectContainerOfFile(name)) : classId;
        const auto file = OpenFile(name);
        QString whyNot;
        auto part = file ? OpenPart(Query<IAsyncReader>(&file->Output()), parser, whyNot) : nullptr;
        if (!part || !part->Context().Video() || part->Context().Duration <= 0)
            break;
        const bool differs = parser != classId || !CompareTracks(parts[0].File->Context(), part->Context());
        changed |= differs;
        if (differs && !forceTry)
            break;
        if (parserKind->Traits.ReadsGrowingFiles)
            (void)parts.back().File->Context().Parser().KeyFrames(); // its length is certain only now
        parts.push_back({ std::move(part), name, parts.back().Start + parts.back().File->Context().Duration });
    }
    RemovePins();
    BuildOutputPins();
    return parts.size() > 1 ? int(parts.size()) : 0;
}

QStringList TMultiSplitter::GetFileList() const
{
    QStringList names;
    for (const TPart& part : parts)
        names += part.Name;
    return names.size() > 1 ? names : QStringList();
}

Time TMultiSplitter::GetFileStartTime(int index) const
{
    return size_t(index) < parts.size() ? parts[size_t(index)].Start : Time(duration);
}

// ---- streams --------------------------------------------------------------------------------------

// The first track of a kind in each file makes the first stream of that kind, and so on. Subtitles continue only those
// of their own format.
template <class Tracks> void TMultiSplitter::ListStreams(TKind kind, const Tracks& tracks, size_t part)
{
    for (const auto& [number, track] : tracks) {
        TTrackOfPart inPart { number, std::make_shared<const std::vector<MediaType>>(TypesOf(track)) };
        if constexpr (requires { track.IsFramed; })
            inPart.IsFramed = track.IsFramed;
        if constexpr (requires { track.Wave(); })
            inPart.SampleRate = int(track.Wave().nSamplesPerSec);
        inPart.Programme = parts[part].File->Context().Parser().ProgrammeOf(number);
        const MediaType& type = inPart.Types->front();
        auto stream = std::ranges::find_if(streams, [&](const TStream& one) {
            return one.Kind == kind && one.InParts[part].Number < 0
                && (kind != Subtitles || one.About.type.subtype == type.subtype);
        });
        if (stream == streams.end()) {
            const QString plain = NameOf(track, int(std::ranges::count(streams, kind, &TStream::Kind)) + 1);
            QString name = plain;
            const auto isTaken = [&](const TStream& one) {
                return one.Kind == kind && one.About.name == name && one.About.language == track.Language;
            };
            for (int number = 2; std::ranges::any_of(streams, isTaken); number++) // as the sound of many discs
                name = plain + ' ' + QString::number(number);
            streams.push_back({ kind, { type, false, kind, name, track.Language, track.Flags },
                std::vector<TTrackOfPart>(parts.size()) });
            stream = streams.end() - 1;
        }
        stream->InParts[part] = std::move(inPart);
    }
}

void TMultiSplitter::ListStreams()
{
    streams.clear();
    for (size_t i = 0; i < parts.size(); i++)
        ListStreams(Audio, parts[i].File->Context().AudioTracks, i);
    for (size_t i = 0; i < parts.size(); i++)
        ListStreams(Subtitles, parts[i].File->Context().SubtitleTracks, i);
    for (size_t i = 0; i < parts.size(); i++)
        ListStreams(Video, parts[i].File->Context().VideoTracks, i);
}

// The tracks that the file would have played get the first pins. The others have theirs for when they need other
// decoders.
void TMultiSplitter::BuildOutputPins()
{
    ListStreams();
    const TDemuxContext& first = parts[0].File->Context();
    const char* const names[] = { "Video Out", "Audio Out", "Subtitle Out" };
    for (const TKind kind : { Video, Audio, Subtitles }) {
        const int chosen = kind == Video ? first.VideoQueue.StreamId : kind == Audio ? first.AudioQueue.StreamId : -1;
        for (const bool isChosen : { true, false }) {
            for (size_t i = 0; i < streams.size(); i++) {
                if (streams[i].Kind == kind && (chosen >= 0 && streams[i].InParts[0].Number == chosen) == isChosen)
                    AddPin(names[kind], int(i), kind);
            }
        }
    }

    std::vector<Track> tracks;
    for (const TStream& stream : streams)
        tracks.push_back({ int(tracks.size()), stream.About, { stream.InParts[0].Programme } });
    std::vector<Chapter> chapters;
    fonts.clear();
    for (const TPart& part : parts) {
        const TDemuxContext& context = part.File->Context();
        for (const TDemuxChapter& chapter : context.Chapters)
            chapters.push_back({ part.Start + std::max<Time>(chapter.Start, 0), chapter.Name });
        fonts.insert(fonts.end(), context.Fonts.begin(), context.Fonts.end());
        duration = statedLength = part.Start + context.Duration;
    }
    SetContents(std::move(tracks), std::move(chapters));
    isSeekable = duration > 0;
    isLive = first.Stream.Size() < 0;
}

std::vector<MediaType> TMultiSplitter::TypesOfStream(int stream) const
{
    if (size_t(stream) < streams.size()) {
        for (const TTrackOfPart& track : streams[size_t(stream)].InParts) {
            if (track.Types)
                return *track.Types;
        }
    }
    return {};
}

Orientation TMultiSplitter::OrientationOfStream(int stream) const
{
    const auto& tracks = parts[0].File->Context().VideoTracks;
    const auto track = tracks.find(streams[size_t(stream)].InParts[0].Number);
    return streams[size_t(stream)].Kind == Video && track != tracks.end() ? track->second.Turned : Orientation {};
}

Result TMultiSplitter::Enable(int index)
{
    Stream asked;
    return Info(index, asked) == S_OK && asked.isEnabled ? E_FAIL : SplitterBase::Enable(index);
}

void TMultiSplitter::Select(const std::vector<int>& chosen)
{
    uint16_t formatTag = 0;
    for (const OutputPin* pin : OutputsOf(*this)) {
        if (const MediaType type = pin->Type(); pin->IsConnected() && type.As<WaveFormat>())
            formatTag = type.As<WaveFormat>()->wFormatTag;
    }
    for (size_t i = 0; i < parts.size(); i++) {
        int numbers[] = { -1, -1, -1 };
        for (const int stream : chosen) {
            int& number = numbers[streams[size_t(stream)].Kind];
            number = std::max(number, streams[size_t(stream)].InParts[i].Number);
        }
        parts[i].File->Select(numbers[Video], numbers[Audio], numbers[Subtitles] >= 0);
        parts[i].File->Context().ConnectedFormatTag = formatTag;
    }
}

// ---- packets --------------------------------------------------------------------------------------

std::optional<Time> TMultiSplitter::Seek(Time target, bool forward, std::vector<Packet>&)
{
    playing = size_t(std::ranges::upper_bound(parts, target, {}, &TPart::Start) - parts.begin()) - 1;
    lastSoundStart.reset();
    subtitlesFrom = target;
    parts[playing].File->LookForSubtitles(AreMoreWanted() ? LooksBack() : 0);
    try {
        const Time within = target - parts[playing].Start;
        auto reached = parts[playing].File->Seek(within, forward);
        if (forward && reached && *reached < within && playing + 1 < parts.size()) // the next one begins the next file
            reached = parts[++playing].File->Seek(0, false);
        subtitlesFrom = parts[playing].Start + std::max<Time>(parts[playing].File->SubtitlesFrom(), 0);
        return reached ? std::optional(parts[playing].Start + std::max<Time>(*reached, 0)) : std::nullopt;
    } catch (const std::exception&) {
        return {}; // the first read tries again
    }
}

TMultiSplitter::Packet TMultiSplitter::Read()
{
    try {
        for (;;) {
            while (const auto read = parts[playing].File->Read()) {
                LookAtReader();
                readUpTo = parts[playing].Start + read->Packet.Start.value_or(readUpTo - parts[playing].Start);
                if (Packet packet = PacketOf(*read); packet.bytes)
                    return packet;
            }
            if (playing + 1 == parts.size())
                break;
            parts[++playing].File->Seek(0, false);
        }
    } catch (const std::exception& error) {
        Log("Can't read on: ", error.what());
        // What can't be read ends the film there, unless a server has gone: that is said.
        const bool isFromServer = server || parts[playing].File->Context().Source().Supply() == TSupply::Arriving;
        hasLostServer = isFromServer && !isReadingInterrupted;
    }
    return {};
}

// A parser may learn on the way how long the film is, and a station goes from title to title.
void TMultiSplitter::LookAtReader()
{
    const Time length = parts.back().Start + parts.back().File->Context().Duration;
    const bool isNews = length != std::exchange(statedLength, length);
    if (parserKind->Traits.ReadsGrowingFiles ? length != duration : isNews && parserKind->Traits.CountsOn)
        ChangeDuration(length);
    const auto titles = server ? Query<IStreamTitle>(server) : nullptr;
    if (const QString now = titles ? titles->StreamTitle() : QString(); !now.isEmpty() && now != StreamTitle())
        NoteTitle(now);
}

double TMultiSplitter::QueryProgress() const
{
    std::lock_guard hold(readerLock);
    for (const auto& reader : readers) {
        if (const auto progress = std::dynamic_pointer_cast<IAMOpenProgress>(reader))
            return progress->QueryProgress();
    }
    return 1;
}

// What can grow has its bytes in the order of time. How many a second takes changes on the way.
std::optional<Time> TMultiSplitter::PresentLength() const
{
    const auto progress = server && parserKind->Traits.ReadsGrowingFiles ? Query<IAMOpenProgress>(server) : nullptr;
    return progress
        ? std::optional(std::min<Time>(readUpTo + Time(progress->ReadyAhead() * double(duration)), duration))
        : std::nullopt;
}

QString TMultiSplitter::CacheName() const
{
    const auto progress = server ? Query<IAMOpenProgress>(server) : nullptr;
    return progress ? progress->CacheName() : QString();
}

TMultiSplitter::Packet TMultiSplitter::PacketOf(const TSplitterPart::TPacket& read)
{
    const TDemuxPacket& from = read.Packet;
    const auto stream = std::ranges::find_if(streams,
        [&](const TStream& one) { return one.Kind == read.Kind && one.InParts[playing].Number == from.Track; });
    if (stream == streams.end() || (from.Data.isEmpty() && read.Kind != Subtitles)) // to a decoder that is the end
        return {};
    const Guid& subtype = stream->About.type.subtype;
    const bool isScript = subtype == MEDIASUBTYPE_ASS || subtype == MEDIASUBTYPE_SSA;
    const QByteArray data = isScript && playing > 0 ? Renumbered(from.Data, playing) : from.Data;
    PacketPtr packet(av_packet_alloc());
    if (av_new_packet(packet.get(), int(data.size())) < 0)
        return {};
    const TTrackOfPart& track = stream->InParts[playing];
    const Time offset = parts[playing].Start;
    std::memcpy(packet->data, data.constData(), size_t(data.size()));
    if (from.Original)
        av_packet_copy_props(packet.get(), from.Original.get());
    packet->stream_index = int(stream - streams.begin());
    packet->time_base = graphTime;
    packet->pts = from.Start ? *from.Start + offset : AV_NOPTS_VALUE;
    packet->dts = from.DecodeTime ? *from.DecodeTime + offset : AV_NOPTS_VALUE;
    packet->duration = from.Duration;
    packet->flags = from.IsKey ? AV_PKT_FLAG_KEY : 0;

    // What a further file has before its 0 would fall into the end of the one before it.
    const Time early = std::max(from.CutAtStart, playing > 0 ? -from.Start.value_or(0) : 0);
    if (read.Kind == Video && early > 0)
        packet->flags |= AV_PKT_FLAG_DISCARD;
    if (read.Kind == Audio) {
        // So would the padding of its last frame into the next. A frame is as long as the one before it, though a file
        // may state less, or nothing.
        constexpr Time longestFrame = second / 4;
        Time stated = from.Duration;
        if (from.Start) {
            const Time step = *from.Start - std::exchange(lastSoundStart, from.Start).value_or(*from.Start);
            if (stated == 0 && step > 0 && step <= longestFrame)
                stated = step;
        }
        const Time length = std::max(stated, std::exchange(lastSoundLength, stated));
        const bool isFollowed = playing + 1 < parts.size() && from.Start;
        const Time late = isFollowed ? offset + *from.Start + length - parts[playing + 1].Start : 0;
        if (const Time cut = std::max(from.CutAtEnd, late); early > 0 || cut > 0)
            CutSound(*packet, UnitsOfTime(early, track.SampleRate), UnitsOfTime(cut, track.SampleRate));
    }
    return { std::move(packet), 0, track.IsFramed, parts.size() > 1 && read.Kind != Subtitles ? track.Types : nullptr };
}

bool TMultiSplitter::LookForMore(Time)
{
    try {
        if (playing + 1 < parts.size() || !parts.back().File->GoOn())
            return false;
    } catch (const std::exception&) {
        return false;
    }
    ChangeDuration(std::max<Time>(duration, parts.back().Start + parts.back().File->Context().Duration));
    return true;
}

void TMultiSplitter::InterruptReading(bool interrupted)
{
    isReadingInterrupted = interrupted;
    for (const TPart& part : parts) {
        if (interrupted)
            part.File->Reader->BeginFlush();
        else
            part.File->Reader->EndFlush();
    }
}
