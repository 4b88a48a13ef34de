#include "demux/mp4/MovParser.h"

#include "demux/mp4/MovFormats.h"
#include "filterbase/streams/ASyncReaderStream.h"
#include "platform/filters/Splitter.h"
#include "platform/text/CodePage.h"

namespace {

constexpr int mostTopAtoms = 2048;
constexpr size_t mostTracks = 256, mostChapters = 10'000;
constexpr qsizetype largestInflatedMovie = 64 << 20;

// ---- the top of the file --------------------------------------------------------------------------

struct TMovPlaces {
    int64_t Movie = 0, MovieSize = 0;

    // Some phones put a block of their own before the file, and leave its offsets as they were.
    int64_t PrefixSize = 0;
    std::optional<int64_t> FirstChunk; // where even the file's type is cut off, only this tells by how much
};

bool SkipPrefix(TByteReader& stream, TMovPlaces& places)
{
    constexpr int64_t headSize = 8, searched = 4096, usualSize = 188, usualShift = 120;
    if (PeekBE32(stream.Peek(4)) != FourCC("KSMD"))
        return true;
    stream.Skip(headSize);
    const QByteArrayView bytes = stream.Peek(searched);
    if (const qsizetype at = bytes.indexOf("ftyp"); at >= 0) {
        places.PrefixSize = headSize + at - 4;
        return stream.SeekTo(places.PrefixSize);
    }
    if (const qsizetype at = bytes.indexOf("mdat"); at >= 0) {
        places.FirstChunk = headSize + at + 4;
        return stream.SeekTo(headSize + at - 4);
    }
    places.PrefixSize = usualShift;
    return stream.SeekTo(usualSize);
}

std::optional<TMovPlaces> FindMovie(TByteReader& stream)
{
    TMovPlaces places;
    if (!SkipPrefix(stream, places))
        return {};
    for (int i = 0; i < mostTopAtoms; i++) {
        const auto head = ReadAtomHead(stream);
        if (head && head->Type == FourCC("moov")) {
            places.Movie = stream.Tell();
            places.MovieSize = head->Size;
            return places;
        }
        if (!head || !stream.Skip(head->Size))
            break;
    }
    return {};
}

// ---- user data ------------------------------------------------------------------------------------

// In QuickTime's "meta" the children come at once, in ISO's a version comes first.
TAtom TagsOf(const TAtom& parent)
{
    const TAtom meta = parent.Child(FourCC("meta"));
    return meta.From(PeekBE32(meta.Bytes) == 0 ? 4 : 0).Child(FourCC("ilst"));
}

// This tag says how many samples the encoder put before and behind a piece of music, and how many lie between.
TMovMusic MusicOf(TAtom tags)
{
    constexpr int64_t longestDelay = 16'384, longest = INT64_MAX / 4;
    while (const auto tag = tags.Next()) {
        if (tag->Type != FourCC("----") || tag->Child(FourCC("name")).From(4).Bytes != QByteArrayView("iTunSMPB"))
            continue;
        const QByteArrayList numbers = tag->Child(FourCC("data")).From(8).Bytes.toByteArray().simplified().split(' ');
        const auto number = [&](int index) { return numbers.value(index).toLongLong(nullptr, 16); };
        const TMovMusic music { number(1), number(2), number(3) };
        const bool isSound = music.Delay >= 0 && music.Delay < longestDelay && music.Padding >= 0
            && music.Padding < longestDelay && music.Length >= 0 && music.Length < longest;
        return isSound ? music : TMovMusic();
    }
    return {};
}

std::vector<TDemuxChapter> ReadChapterList(const TAtom& list)
{
    TByteReader fields = list.Fields();
    fields.Skip(list.Version() == 0 ? 0 : 4);
    std::vector<TDemuxChapter> chapters;
    for (int count = fields.ReadByte(); count > 0; count--) {
        const auto start = Time(std::min<uint64_t>(fields.ReadBE64(), INT64_MAX / 4));
        const QString name = TextFromBytes(fields.View(fields.ReadByte()));
        if (!fields.HasRunOut())
            chapters.push_back({ start, name });
    }
    return chapters;
}

// ---- the parser -----------------------------------------------------------------------------------

class TMovParser : public TIndexedParser {
public:
    TMovParser(TDemuxContext& context, TMovPlaces places)
        : TIndexedParser(context)
        , mostSubtitlesAhead(context.Source().Supply() == TSupply::Arriving ? 0 : 10 * second)
        , places(places)
    {
    }

    bool Open() override;
    SongEnds OpenSong(); // whatever else is with it
    std::optional<Time> Seek(Time target, bool forward) override;
    bool QueueSubtitles(Time from, Time to) override;

private:
    void ReadSample(const TIndexedSample& sample, TDemuxPacket& packet) override;

    QByteArray ReadMovie();
    void ReadHeader(const TAtom& movie);
    void ReadTracks(const TAtom& movie);
    TMovSoundLayout Describe(const TMovTrack& track);
    void AddSamples(const TMovTrack& track, const TMovSoundLayout& sound);
    void ReadChapterTrack(const TMovTrack& track);
    TSampleIndex ReadSamples(const TMovTrack& track, TMovSoundBlock block = {});
    void ChooseVideo();
    void CountFromBeginning();

    QByteArray ReadAside(const TIndexedSample& sample, int64_t atMost);
    void QueueSubtitlesUntil(Time end);

    const Time mostSubtitlesAhead; // a server that jumps for them holds up the film
    TMovPlaces places;
    std::map<int, TStoredPcm> pcmTracks;
    std::set<int> tracksWithoutOffsets; // of pictures
    Time subtitlesAhead = 0;

    // While it is opened.
    uint32_t movieTimeScale = 1;
    TMovMusic music; // where nothing else is in the file
    size_t sampleCount = 0;
    std::optional<Time> beginning; // of the earliest picture or sound
};

bool TMovParser::Open()
{
    const QByteArray header = ReadMovie();
    const TAtom movie { FourCC("moov"), header };
    if (TagsOf(movie.Child(FourCC("udta"))).Child(FourCC("covr")) || TagsOf(movie).Child(FourCC("covr")))
        throw EHandOver("a cover picture");
    ReadHeader(movie);
    return true;
}

SongEnds TMovParser::OpenSong()
{
    const QByteArray header = ReadMovie();
    ReadHeader({ FourCC("moov"), header });
    if (context.AudioTracks.size() != 1)
        throw EHandOver("not one song");
    const int track = context.AudioTracks.begin()->first;
    const TSampleIndex& index = indexes.at(track);
    const TDemuxPacket last = PacketOf(track, index.Samples.back());
    return { index.StartOf(index.Samples.front()), last.Position, last.CutAtEnd };
}

void TMovParser::ReadHeader(const TAtom& movie)
{
    const TAtom movieHeader = movie.Child(FourCC("mvhd")), userData = movie.Child(FourCC("udta"));
    const bool isWide = movieHeader.Version() == 1;
    if (movie.Child(FourCC("mvex")))
        throw EHandOver("fragments");
    if (movie.Child(FourCC("rmra")))
        throw EHandOver("it refers to other movies");
    if (!KeepsPictureAsItIs(movieHeader.From(isWide ? 48 : 36).Bytes))
        throw EHandOver("a matrix that turns the picture");

    movieTimeScale = std::max(PeekBE32(movieHeader.Bytes, isWide ? 20 : 12), 1u);
    music = MusicOf(TagsOf(userData));
    ReadTracks(movie);
    if (!beginning)
        throw EHandOver("no samples of picture or sound");
    if (context.Chapters.empty())
        context.Chapters = ReadChapterList(userData.Child(FourCC("chpl")));
    ChooseVideo();
    CountFromBeginning();
}

// The value of "moov", which old files compress.
QByteArray TMovParser::ReadMovie()
{
    context.Stream.SeekTo(places.Movie);
    const QByteArray header = context.Stream.ReadBlock(places.MovieSize);
    const TAtom packed = TAtom { FourCC("moov"), header }.Child(FourCC("cmov")).Child(FourCC("cmvd"));
    if (!packed)
        return header;
    const auto inflated = Inflated(packed.From(4).Bytes, largestInflatedMovie);
    if (!inflated)
        throw EHandOver("the compressed header is damaged");
    return inflated->mid(8);
}

void TMovParser::ReadTracks(const TAtom& movie)
{
    std::vector<TMovTrack> tracks;
    std::set<uint32_t> chapterTracks;
    for (TAtom rest = movie; const auto atom = rest.Next();) {
        if (atom->Type != FourCC("trak"))
            continue;
        if (tracks.size() == mostTracks)
            throw EHandOver("too many tracks");
        tracks.push_back(ReadMovTrack(*atom, int(tracks.size())));
        for (const uint32_t id : tracks.back().ChapterTracks())
            chapterTracks.insert(id);
    }
    // The tables come last: those of a long film take their time, and any track may hand it over.
    std::map<int, TMovSoundLayout> played;
    for (const TMovTrack& track : tracks) {
        const bool isForChapters = chapterTracks.contains(track.Id);
        if (isForChapters && track.Kind == TMovTrack::Video)
            track.HandOver("pictures for chapters");
        if (track.Kind != TMovTrack::Other && !(isForChapters && track.Kind == TMovTrack::Text))
            played[track.Index] = Describe(track);
    }
    for (const TMovTrack& track : tracks) {
        if (played.contains(track.Index))
            AddSamples(track, played[track.Index]);
        else if (track.Kind == TMovTrack::Text)
            ReadChapterTrack(track);
    }
}

TSampleIndex TMovParser::ReadSamples(const TMovTrack& track, TMovSoundBlock block)
{
    TSampleIndex index = track.ReadSamples(block, TSampleIndex::mostSamples - sampleCount);
    sampleCount += index.Samples.size();
    if (places.FirstChunk && !index.Samples.empty())
        places.PrefixSize = *std::exchange(places.FirstChunk, {}) - index.Samples.front().Position;
    for (size_t i = 0; places.PrefixSize != 0 && i < index.Samples.size(); i++)
        index.Samples[i].Position += places.PrefixSize;
    return index;
}

// A decoder makes equally much of each frame, also of the last one.
bool IsWholeInEachFrame(uint32_t codec)
{
    constexpr uint32_t whole[] = { mpegAudioCodec, mp3Codec, aacCodec, ac3Codec, dtsCodec };
    return std::ranges::count(whole, codec) > 0;
}

// The average, since a phone's pictures come unevenly. The last one's length is often made up.
Time FrameDurationOf(const TSampleIndex& index)
{
    const auto count = int64_t(index.Samples.size()) - 1;
    if (count < 1)
        return index.Length(index.Samples.front().Duration);
    int64_t sum = 0;
    for (const TIndexedSample& sample : std::span(index.Samples).first(size_t(count)))
        sum += sample.Duration;
    return (index.Length(sum) + count / 2) / count;
}

TMovSoundLayout TMovParser::Describe(const TMovTrack& track)
{
    track.CheckStructure();
    if (track.Kind == TMovTrack::Audio)
        return SetupMovAudioTrack(context.AudioTracks[track.Index], track);
    if (track.Kind == TMovTrack::Video)
        SetupMovVideoTrack(context.VideoTracks[track.Index], track, {});
    else
        SetupMovSubtitleTrack(context.SubtitleTracks[track.Index], track);
    return {};
}

void TMovParser::AddSamples(const TMovTrack& track, const TMovSoundLayout& sound)
{
    constexpr int64_t headersSize = 512;
    const int number = track.Index;
    TSampleIndex& index = indexes[number] = ReadSamples(track, sound.Block);
    const bool isSong = track.Kind == TMovTrack::Audio && context.VideoTracks.empty();
    const Time start = track.ApplyEdits(index, movieTimeScale, isSong ? std::optional(music) : std::nullopt);
    if (track.Kind != TMovTrack::Text && index.Samples.empty())
        track.HandOver("no samples");

    TDemuxTrack* record = nullptr;
    if (track.Kind == TMovTrack::Video) {
        TDemuxVideoTrack& video = context.VideoTracks[number];
        if (track.Description.Type == FourCC("mp4v")) // its headers may stand only there
            SetupMovVideoTrack(video, track, ReadAside(index.Samples.front(), headersSize));
        if (std::ranges::is_sorted(index.Samples, {}, &TIndexedSample::Start))
            tracksWithoutOffsets.insert(number);
        video.FrameDuration = FrameDurationOf(index);
        record = &video;
    } else if (track.Kind == TMovTrack::Audio) {
        TDemuxAudioTrack& audio = context.AudioTracks[number];
        if (audio.CodecId == mp3Codec || audio.CodecId == mpegAudioCodec)
            CompleteMovAudioTrack(audio, ReadAside(index.Samples.front(), headersSize));
        if (sound.Pcm)
            pcmTracks[number] = *sound.Pcm;
        if (isSong && IsWholeInEachFrame(audio.CodecId) && index.Samples.size() > 1) // the last may be stated shorter
            index.Samples.back().Duration = std::max(index.Samples.back().Duration, index.Samples.end()[-2].Duration);
        record = &audio;
    } else {
        record = &context.SubtitleTracks[number];
    }
    record->Name = track.Name;
    record->Language = track.Language;
    record->Flags = track.Flags;
    if (track.Kind != TMovTrack::Text)
        beginning = std::min(beginning.value_or(start), start);
}

// Each of its samples is the name of a chapter.
void TMovParser::ReadChapterTrack(const TMovTrack& track)
{
    constexpr int64_t longestName = 1024, near = 64 << 10;
    if (!context.Chapters.empty())
        return;
    TSampleIndex index = ReadSamples(track);
    index.Samples.resize(std::min(index.Samples.size(), mostChapters));
    for (const TIndexedSample& sample : index.Samples) {
        const bool isFar = sample.Position - near > context.Source().Arrived(); // the film shouldn't wait for its name
        const QByteArray bytes = isFar ? QByteArray(2, 0) : ReadAside(sample, longestName);
        const QByteArray name = bytes.mid(2, PeekBE16(bytes));
        if (bytes.size() >= 2)
            context.Chapters.push_back({ index.StartOf(sample), TextFromFile(name) });
    }
}

// Beside the film there may be a track of stills.
void TMovParser::ChooseVideo()
{
    size_t most = 0;
    for (const auto& [number, track] : context.VideoTracks) {
        if (const size_t count = indexes[number].Samples.size(); count > most) {
            most = count;
            context.VideoQueue.StreamId = number;
        }
    }
}

void TMovParser::CountFromBeginning()
{
    for (auto& [number, index] : indexes) {
        index.Offset -= *beginning;
        if (!context.SubtitleTracks.contains(number))
            context.Duration = std::max(context.Duration, index.End());
    }
    for (TDemuxChapter& chapter : context.Chapters)
        chapter.Start = std::max<Time>(chapter.Start - *beginning, 0);
    if (context.Duration == 0)
        throw EHandOver("its samples have no length");
}

// Past the stream's buffer, which stays with the film.
QByteArray TMovParser::ReadAside(const TIndexedSample& sample, int64_t atMost)
{
    if (sample.Position < 0 || atMost == 0)
        return {};
    QByteArray bytes(std::min<int64_t>(sample.Size, atMost), Qt::Uninitialized);
    const auto room = std::as_writable_bytes(std::span(bytes.data(), size_t(bytes.size())));
    bytes.truncate(qsizetype(context.Source().ReadAt(sample.Position, room)));
    return bytes;
}

void TMovParser::ReadSample(const TIndexedSample& sample, TDemuxPacket& packet)
{
    if (context.Stream.SeekTo(sample.Position))
        packet.Data = context.Stream.ReadBlock(sample.Size);
    if (const auto pcm = pcmTracks.find(packet.Track); pcm != pcmTracks.end())
        pcm->second.Convert(packet.Data);
    if (tracksWithoutOffsets.contains(packet.Track)) // they may be reordered all the same
        packet.DecodeTime = packet.Start;
    // Each line costs the disk a jump, which the first picture shouldn't wait for.
    subtitlesAhead = std::min(subtitlesAhead + second / 10, mostSubtitlesAhead);
    QueueSubtitlesUntil(*packet.Start + subtitlesAhead);
}

void TMovParser::QueueSubtitlesUntil(Time end)
{
    constexpr int64_t pauseSize = 2, largest = 64 << 10; // between lines stand samples without text
    for (const auto& [number, track] : context.SubtitleTracks) {
        TSampleIndex& index = indexes[number];
        while (index.Next < index.Samples.size() && index.StartOf(index.Samples[index.Next]) <= end
            && !context.SubtitleQueue.IsFull()) {
            const TIndexedSample& sample = index.Samples[index.Next++];
            TDemuxPacket packet = PacketOf(number, sample);
            packet.Data = ReadAside(sample, sample.Size > pauseSize ? largest : 0);
            if (track.Subtype == MEDIASUBTYPE_UTF8)
                packet.Data = TextOfTimedText(packet.Data);
            const bool isFollowed = index.Next < index.Samples.size() && index.Samples[index.Next].Size > pauseSize;
            if (track.Subtype == MEDIASUBTYPE_VOBSUB && isFollowed) // it may be over before; the picture tells
                packet.Duration = 0;
            if (!packet.Data.isEmpty())
                context.SubtitleQueue.Push(std::move(packet));
        }
    }
}

// Seek goes back to the running lines. Earlier ones cost the disk a jump for each, so only a long look brings them.
bool TMovParser::QueueSubtitles(Time from, Time to)
{
    constexpr Time usualLook = 15 * second;
    if (to - from < usualLook)
        return true;
    for (const auto& [number, track] : context.SubtitleTracks)
        indexes[number].SeekTo(from);
    QueueSubtitlesUntil(to);
    return true;
}

std::optional<Time> TMovParser::Seek(Time target, bool forward)
{
    const auto reached = TIndexedParser::Seek(target, forward);
    subtitlesAhead = 0;
    for (const auto& [number, track] : context.SubtitleTracks) {
        if (target > 0)
            indexes[number].SeekTo(std::min(target, reached.value_or(target)));
    }
    return reached;
}

} // namespace

SongEnds EndsOfMovSong(std::shared_ptr<IAsyncReader> reader)
{
    try {
        TDemuxContext context(std::make_unique<TASyncReaderStream>(std::move(reader)));
        if (const auto places = FindMovie(context.Stream))
            return TMovParser(context, *places).OpenSong();
    } catch (const std::exception&) {
        // The song ends where libavformat says.
    }
    return {};
}

std::unique_ptr<TDemuxParser> ProbeMovParser(TDemuxContext& context)
{
    const auto places = FindMovie(context.Stream);
    return places ? std::make_unique<TMovParser>(context, *places) : nullptr;
}
