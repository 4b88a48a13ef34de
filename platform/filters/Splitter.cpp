#include "platform/filters/Splitter.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/Packets.h"
#include "platform/filters/SoundNames.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

static std::atomic<MatroskaNamesReader> readMatroskaNames { nullptr };

static std::atomic<SongEndsReader> readSongEnds { nullptr };

void ReadMatroskaNamesWith(MatroskaNamesReader read) { readMatroskaNames = read; }

void ReadSongEndsWith(SongEndsReader read) { readSongEnds = read; }

namespace {

QString Text(const AVStream& stream, const char* key)
{
    const auto* entry = av_dict_get(stream.metadata, key, nullptr, 0);
    return entry ? QString::fromUtf8(entry->value) : QString();
}

bool IsUnread(const AVStream& stream) // a sound that was only announced, like that of a recording's second film
{
    return stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO && stream.codecpar->ch_layout.nb_channels == 0;
}

// No decoder takes sound without channels. It finds out by itself how many there really are.
MediaType WithChannels(MediaType type)
{
    auto* const format = type.Edit<WaveFormat>();
    if (format && format->nChannels == 0) {
        format->nChannels = 2;
        format->nSamplesPerSec = 48000;
    }
    return type;
}

bool IsMp4Song(const Container& file) // with no more than a cover
{
    constexpr Time longest = 3600 * second; // the table of a book takes its time, and would be read twice
    return file.IsFile("mov") && file.Duration() < longest
        && std::ranges::all_of(file.Streams(), [](const AVStream* stream) {
               return stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO
                   || (stream->disposition & AV_DISPOSITION_ATTACHED_PIC);
           });
}

} // namespace

Splitter::~Splitter() { Halt(); }

Result Splitter::Open(std::shared_ptr<IAsyncReader> source)
{
    const auto file = Query<IFileSourceFilter>(&Input().Peer()->filter);
    return Open(std::move(source), file ? file->FileName() : QString());
}

Result Splitter::Open(std::shared_ptr<IAsyncReader> source, const QString& name)
{
    reader = std::move(source);
    Result result = S_OK;
    container = Container::Open(reader, name, result);
    if (!container)
        return result;
    const SongEndsReader readEnds = readSongEnds;
    song = readEnds && IsMp4Song(*container) ? readEnds(reader) : SongEnds();
    if (song.lastPacket >= 0)
        container->BeginWith(song.firstStart);
    std::vector<Chapter> chapters = ReadNames();
    qualities = container->OfferedQualities();
    isQualityChosen = false;
    const auto streams = container->Streams();
    hasBegun = std::ranges::all_of(streams, [](const AVStream* stream) { // then one that comes later is all there is
        return stream->codecpar->codec_type != AVMEDIA_TYPE_AUDIO || IsUnread(*stream);
    });
    const auto isKnownSound = [](const AVStream* stream) {
        return stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO && stream->codecpar->codec_id != AV_CODEC_ID_NONE;
    };
    const bool hasKnownSound = std::ranges::any_of(streams, isKnownSound);
    std::vector<Track> found;
    bool isItem = false; // subtitles alone are none
    for (const AVStream* stream : streams) {
        const auto types = TypesOf(*stream);
        if (types.empty())
            continue;
        const AVMediaType kind = stream->codecpar->codec_type;
        const int group = kind == AVMEDIA_TYPE_VIDEO ? pictureGroup
            : kind == AVMEDIA_TYPE_AUDIO             ? soundGroup
                                                     : subtitleGroup;
        isItem |= group != subtitleGroup;
        if (group == soundGroup && hasKnownSound && !isKnownSound(stream))
            continue; // nobody is to choose what can't be heard
        if (group == soundGroup && !qualities.IsHeardWith(qualities.Best(), stream->index))
            continue;
        found.push_back({ stream->index,
            { types.front(), false, group, NameOf(*stream), Text(*stream, "language"), FlagsOf(*stream),
                container->IsNamedLater(*stream) && IsUnread(*stream) },
            container->ProgrammesOf(*stream) });
    }
    NameSounds(found);
    const Track* const picture = AddPins(found, pictureGroup);
    AddPins(found, soundGroup, picture);
    AddPins(found, subtitleGroup);
    SetContents(std::move(found), std::move(chapters));
    duration = durationAtStart = statedDuration = container->Duration();
    int64_t available = 0;
    (void)reader->Length(lengthAtStart, available);
    return isItem ? S_OK : VFW_E_INVALID_FILE_FORMAT;
}

// Those of the tracks go to the streams.
std::vector<Chapter> Splitter::ReadNames()
{
    const MatroskaNamesReader read = readMatroskaNames;
    if (!read || !container->IsFile("matroska"))
        return container->Chapters();
    MatroskaNames names = read(reader);
    earlierSubtitles.FindLongOnesWith(std::move(names.longSubtitles));
    const auto streams = container->Streams(); // what is attached comes behind the tracks
    const auto tracks = std::ranges::count_if(streams, [](const AVStream* stream) {
        return stream->codecpar->codec_type != AVMEDIA_TYPE_ATTACHMENT && !FlagsOf(*stream).isCover;
    });
    for (qsizetype i = 0; tracks == names.languages.size() && i < tracks; i++) {
        if (const QByteArray language = names.languages[i].toUtf8(); !language.isEmpty())
            av_dict_set(&streams[size_t(i)]->metadata, "language", language.constData(), 0);
        AVCodecParameters& track = *streams[size_t(i)]->codecpar;
        if (track.codec_id == AV_CODEC_ID_NONE && names.codecs[i] == "S_TEXT/WEBVTT") // FFmpeg 5.1 knows it by another
            track.codec_id = AV_CODEC_ID_TEXT;
        if (track.codec_id == AV_CODEC_ID_NONE)
            av_dict_set(&streams[size_t(i)]->metadata, codecWordKey, names.codecs[i].constData(), 0);
    }
    for (Chapter& chapter : names.chapters)
        chapter.start = std::max<Time>(chapter.start - container->StartTime(), 0);
    return std::move(names.chapters);
}

// Lists from the web name their tracks in a comment.
QString Splitter::NameOf(const AVStream& stream) const
{
    const QString title = Text(stream, "title");
    if (!title.isEmpty() || !container->IsInPieces())
        return title;
    const bool isQuality = qualities.CanChoose() && stream.codecpar->codec_type == AVMEDIA_TYPE_VIDEO;
    return isQuality ? qualities.NameOf(stream.index) : Text(stream, "comment");
}

void Splitter::NameSounds(std::vector<Track>& tracks) const
{
    std::vector<const AVStream*> nameless;
    for (const auto& [stream, about, programmes] : tracks) {
        if (about.group == soundGroup && about.name.isEmpty())
            nameless.push_back(container->Streams()[size_t(stream)]);
    }
    QStringList names = SoundNames(nameless);
    for (auto& [stream, about, programmes] : tracks) {
        if (about.group == soundGroup && about.name.isEmpty())
            about.name = names.takeFirst();
    }
}

// Only the first pin of a kind is played, except of subtitles. It belongs to the programme of `picture`. Answers its
// track.
const Splitter::Track* Splitter::AddPins(const std::vector<Track>& tracks, int group, const Track* picture)
{
    std::vector<const Track*> own;
    for (const Track& track : tracks) {
        if (track.about.group == group)
            own.push_back(&track);
    }
    const auto others = std::ranges::stable_partition(
        own, [&](const Track* track) { return !picture || ShareProgramme(*track, *picture); });
    std::vector<TrackFacts> facts;
    for (const Track* track : std::span(own.begin(), others.begin()))
        facts.push_back({ track->about.name, track->about.language, track->about.flags });
    auto first = own.begin() + std::max(ChooseTrack(facts), 0);
    if (group == pictureGroup && qualities.CanChoose())
        first = std::ranges::find(own, qualities.Best(), &Track::stream);
    if (group != subtitleGroup && !own.empty())
        std::rotate(own.begin(), first, first + 1);
    for (const Track* track : own)
        AddPin(PinName(group), track->stream, group);
    return own.empty() ? nullptr : own.front();
}

QString Splitter::PinName(int group) const
{
    static const char* const names[] = { "Video", "Audio", "Subtitle" };
    return names[group];
}

Time Splitter::ReadsAhead() const
{
    constexpr Time ofTheWeb = 30 * second; // most servers that fail are back by then
    return container->CanReadAhead() ? ofTheWeb : 0;
}

void Splitter::Select(const std::vector<int>& streams)
{
    hasBegun = true;
    playedSounds.clear();
    if (!qualities.CanChoose()) {
        container->Select(streams);
        return;
    }
    const auto isPicture = [this](int stream) { return qualities.IsPicture(stream); };
    const auto picture = std::ranges::find_if(streams, isPicture);
    std::vector<int> played;
    for (const int stream : streams) {
        const int actual = picture == streams.end() ? stream : qualities.SoundWith(*picture, stream);
        played.push_back(actual);
        if (container->Streams()[size_t(actual)]->codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
            playedSounds[actual] = { stream,
                std::make_shared<const std::vector<MediaType>>(TypesOf(*container->Streams()[size_t(actual)])) };
    }
    container->Select(played);
    carriage.Begin(picture == streams.end() ? 0 : qualities.BitRateOf(*picture), !container->Duration());
}

// What the connection didn't carry gives way to the next quality at a jump.
Result Splitter::SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags)
{
    if (current && qualities.CanChoose() && !isQualityChosen)
        ChangeTo(qualities.Best());
    return SplitterBase::SetPositions(current, currentFlags, stop, stopFlags);
}

// A language remembered from other films doesn't choose a sound that may never come. A person may.
Result Splitter::Info(int index, Stream& stream)
{
    const Result result = SplitterBase::Info(index, stream);
    if (result == S_OK && hasBegun)
        stream.type = WithChannels(std::move(stream.type));
    return result;
}

Result Splitter::Enable(int index)
{
    Stream stream;
    if (Info(index, stream) == S_OK && stream.group == pictureGroup)
        isQualityChosen = true;
    return SplitterBase::Enable(index);
}

void Splitter::Close()
{
    container.reset();
    reader.reset();
    earlierSubtitles = {};
}

std::vector<MediaType> Splitter::TypesOfStream(int stream) const
{
    auto types = container ? TypesOf(*container->Streams()[size_t(stream)]) : std::vector<MediaType>();
    if (hasBegun)
        std::ranges::transform(types, types.begin(), WithChannels);
    return types;
}

Orientation Splitter::OrientationOfStream(int stream) const
{
    return container ? OrientationOf(*container->Streams()[size_t(stream)]) : Orientation {};
}

std::vector<AttachedFont> Splitter::Fonts() const
{
    std::lock_guard hold(stateLock);
    return container ? FontsAmong(container->Streams()) : std::vector<AttachedFont>();
}

QString Splitter::Tag(const char* name) const
{
    std::lock_guard hold(stateLock);
    return container ? container->Tag(name) : QString();
}

QString Splitter::StreamTitle() const
{
    std::lock_guard hold(titleLock);
    return title;
}

void Splitter::NoteTitle()
{
    const QString now = container->ReadStreamTitle();
    {
        std::lock_guard hold(titleLock);
        if (std::exchange(title, now) == now)
            return;
    }
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_TITLE_CHANGED });
}

Splitter::Packet Splitter::Stamped(PacketPtr packet) const
{
    if (packet)
        packet->time_base = container->Streams()[size_t(packet->stream_index)]->time_base;
    return { std::move(packet), container->StartTime() };
}

Splitter::Packet Splitter::CoverOf(int index) const
{
    const AVStream& stream = *container->Streams()[size_t(index)];
    const bool isCover = stream.disposition & AV_DISPOSITION_ATTACHED_PIC;
    return isCover ? Stamped(PacketPtr(av_packet_clone(&stream.attached_pic))) : Packet {};
}

std::optional<Time> Splitter::Seek(Time target, bool forward, std::vector<Packet>& earlier)
{
    const auto reached = container->Seek(target, forward ? Container::KeyFrame::After : Container::KeyFrame::Before);
    keyFrame = reached.value_or(0);
    if (const Time latest = container->LatestPiece(); latest > duration)
        ChangeDuration(latest);
    const bool areFar = EarlierSubtitles::AreFarToSeek(*container, AreMoreWanted());
    subtitlesFrom = keyFrame;
    readsEarlier = keyFrame > 0 && areFar && !IsArriving(*reader); // else the film would wait for what lies before
    if (!areFar)
        earlier = ReadEarlier().value_or(std::vector<Packet>());
    return reached;
}

std::optional<std::vector<Splitter::Packet>> Splitter::ReadEarlier()
{
    auto packets = earlierSubtitles.Before(
        *container, keyFrame, [this] { return MayReadEarlier(); }, LooksBack());
    if (!packets)
        return {};
    subtitlesFrom = earlierSubtitles.From();
    std::vector<Packet> earlier;
    for (PacketPtr& packet : *packets) {
        MakePlainText(*container->Streams()[size_t(packet->stream_index)], *packet);
        earlier.push_back(Stamped(std::move(packet)));
    }
    return earlier;
}

Splitter::Packet Splitter::Read()
{
    const Time before = MachineTime();
    PacketPtr packet = container->Read();
    if (packet && qualities.CanChoose())
        carriage.Note(container->DecodingTimeOf(*packet), MachineTime() - before);
    if (container->IsStation())
        NoteTitle();
    if (const Time length = container->Duration(); length != statedDuration)
        ChangeDuration(durationAtStart += length - std::exchange(statedDuration, length));
    if (packet) {
        const AVStream& stream = *container->Streams()[size_t(packet->stream_index)];
        MakePlainText(stream, *packet);
        if (packet->pos == song.lastPacket && song.padding > 0)
            CutSound(*packet, 0, av_rescale(song.padding, stream.codecpar->sample_rate, second));
    }
    const Time leftOut = packet ? container->LeftOutBefore(container->TimeOf(*packet)) : 0;
    if (leftOut) {
        const AVRational base = container->Streams()[size_t(packet->stream_index)]->time_base;
        for (int64_t* time : { &packet->pts, &packet->dts }) {
            if (*time != AV_NOPTS_VALUE)
                *time -= av_rescale_q(leftOut, graphTime, base);
        }
    }
    Packet stamped = Stamped(std::move(packet));
    stamped.leftOut = leftOut;
    stamped.types = container->SongTypes();
    if (stamped.bytes && !playedSounds.empty()) {
        if (const auto played = playedSounds.find(stamped.bytes->stream_index); played != playedSounds.end()) {
            stamped.bytes->stream_index = played->second.Known;
            stamped.types = played->second.Types;
        }
    }
    return stamped;
}

bool Splitter::LookForMore(Time lastEnd)
{
    const int64_t length = FreshLengthOf(*reader);
    if (length <= lengthAtStart)
        return false;
    const Time known = std::max<Time>(duration, container->Duration());
    // Where nothing but the last time told the length, the bytes do until the packets say it. They are no exact
    // measure.
    const bool isMeasured = known && lastEnd + second > known;
    const Time byBytes = isMeasured ? av_rescale(lastEnd, length, container->ReadUpTo()) : 0;
    duration = byBytes > known + second / 2 ? byBytes : known;
    durationAtStart = duration;
    lengthAtStart = length;
    container->GoOn();
    statedDuration = container->Duration();
    return true;
}

void Splitter::InterruptReading(bool interrupted)
{
    if (interrupted)
        reader->BeginFlush();
    else
        reader->EndFlush();
}
