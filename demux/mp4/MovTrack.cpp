/*
 * Reads a track's atoms into a TMovTrack, its sample tables into an index, and fits that index to
 * the edit list. ReadMovTrack collects atoms and header fields, and CheckStructure refuses the
 * forms that the readers here don't handle. ReadSamples joins the tables for sizes, chunks, times
 * and key frames. ApplyEdits must come after it, because it cuts the finished index and sets its
 * offset. Times of samples are in units of the track's scale, durations in the edit list in those
 * of the movie. A refusal is an exception thrown by HandOver.
 */
#include "demux/mp4/MovTrack.h"

#include "platform/text/CodePage.h"

namespace {

// ---- headers --------------------------------------------------------------------------------------

qsizetype MatrixOffsetOf(const TAtom& trackHeader) { return trackHeader.Version() == 1 ? 52 : 40; }

void ReadTrackHeader(TMovTrack& track)
{
    constexpr qsizetype matrixSize = 36;
    const TAtom& header = track.Header;
    // Version 1 has two 64-bit dates before the number, so it stands at 20 instead of 12.
    track.Id = PeekBE32(header.Bytes, header.Version() == 1 ? 20 : 12);
    // Width and height are 16.16 fixed point, right behind the matrix. The upper 16 bits are the
    // whole pixels.
    track.Width = PeekBE16(header.Bytes, MatrixOffsetOf(header) + matrixSize);
    track.Height = PeekBE16(header.Bytes, MatrixOffsetOf(header) + matrixSize + 4);
}

// Three letters of five bits each, or one of QuickTime's numbers.
QString LanguageOf(int code)
{
    static const QStringList numbered =
        QString("eng fra ger ita dut swe spa dan por nor heb jpn ara fin gre ice mlt tur "
                "hrv chi urd hin tha kor lit pol hun est lav smi fao per rus chi dut gle "
                "alb ron ces slk slv yid srp mac bul ukr bel")
            .split(' ');
    constexpr int firstPacked = 0x400, unspecified = 0x7FFF;
    // A first letter of "a" alone makes 0x400, so smaller codes are numbers in the list. value()
    // gives an empty string for those beyond its end, and for 0x7FFF.
    if (code < firstPacked || code == unspecified)
        return numbered.value(code);
    QString letters;
    // 0x15C7 holds 5, 14 and 7, which are "e", "n" and "g".
    for (const int shift : { 10, 5, 0 })
        letters += QChar(0x60 + (code >> shift & 31));
    return letters == "und" ? QString() : letters;
}

void ReadMediaHeader(const TAtom& header, TMovTrack& track)
{
    const int timeSize = header.Version() == 1 ? 8 : 4;
    TByteReader fields = header.Fields();
    fields.Skip(2 * timeSize); // made, changed
    // A scale of 0 would leave later conversions with a rate of 0.
    track.TimeScale = std::max(fields.ReadBE32(), 1u);
    fields.Skip(timeSize); // the samples tell the length better
    track.Language = LanguageOf(fields.ReadBE16());
}

// ISO/IEC 14496-12, 8.3.2 and 8.10.4. Roles are named as in ISO/IEC 23009-1, 5.8.5.5.
TrackFlags FlagsOf(const TAtom& header, TAtom userData)
{
    constexpr uint32_t isEnabled = 1;
    // The first four bytes are version and flags, of which the lowest bit is tested.
    TrackFlags flags { .isDefault = (PeekBE32(header.Bytes) & isEnabled) != 0 };
    while (const auto atom = userData.Next()) {
        // Behind version and flags come two strings that each end with a zero. split() returns at
        // least one element, so first() is allowed, and value(1) is empty where the second is
        // missing.
        const QByteArrayList kind = atom->From(4).Bytes.toByteArray().split('\0'); // a scheme, and a value of it
        if (atom->Type == FourCC("kind") && kind.first() == "urn:mpeg:dash:role:2011") {
            // A track may have several "kind" atoms, so the roles add up.
            flags.isForced |= kind.value(1) == "forced-subtitle";
            flags.isComment |= kind.value(1) == "commentary";
        }
    }
    return flags;
}

TMovTrack::TKind KindOf(uint32_t handler, const TAtom& information)
{
    switch (handler) {
    case FourCC("vide"):
        return TMovTrack::Video;
    case FourCC("soun"):
    case FourCC("m1a "):
        return TMovTrack::Audio;
    case FourCC("text"):
    case FourCC("sbtl"):
    case FourCC("subt"):
    case FourCC("subp"):
    case FourCC("clcp"):
        return TMovTrack::Text;
    }
    // With another handler, the media header atom decides: "vmhd" goes with pictures, "smhd" with
    // sound.
    return information.Child(FourCC("vmhd")) ? TMovTrack::Video
        : information.Child(FourCC("smhd"))  ? TMovTrack::Audio
                                             : TMovTrack::Other;
}

// Most writers put their own name for the kind of track there, which tells a person nothing.
QString HandlerNameOf(const TAtom& handler)
{
    QByteArrayView name = handler.From(24).Bytes;
    // "\5Video" has 6 bytes and begins with 5. In a string without a length the first byte is a
    // letter, which seldom equals the number of bytes behind it.
    if (!name.isEmpty() && uint8_t(name[0]) == name.size() - 1) // QuickTime's begins with its length
        name = name.sliced(1);
    const QString text = TextFromBytes(name.first(std::ranges::find(name, '\0') - name.begin()));
    return text.contains("Handler") || text.startsWith("Core Media") ? QString() : text;
}

// ---- sample tables --------------------------------------------------------------------------------

// Behind the count of a table: as many entries as are really there.
TByteReader EntriesOf(const TAtom& table, int64_t entrySize)
{
    TByteReader fields = table.Fields();
    // The count is kept in 64 bits so that the product can't overflow. If it claims 1000 entries
    // of 12 bytes and 50 bytes are left, 4 entries remain and the odd 2 bytes are dropped.
    const int64_t count = fields.ReadBE32();
    return fields.Part(std::min(count, fields.Left() / entrySize) * entrySize);
}

// "stts" and "ctts": pairs of a count and a value.
class TRuns {
public:
    explicit TRuns(const TAtom& table)
        : entries(EntriesOf(table, 8))
    {
    }

    // Gives the value for one sample after another. The runs (3, 512) and (1, 256) yield 512 three
    // times, then 256, then behindLast for good. Runs with a count of 0 are skipped.
    int32_t Next(int32_t behindLast)
    {
        while (left == 0 && !entries.AtEnd()) {
            left = entries.ReadBE32();
            value = int32_t(entries.ReadBE32());
        }
        if (left == 0)
            return behindLast;
        left--;
        return value;
    }

private:
    TByteReader entries;
    uint32_t left = 0;
    int32_t value = 0;
};

// The readers move Position on past each sample they take, so it is where the next one begins.
struct TMovChunk {
    int64_t Position;
    uint32_t Samples;
};

// "stco" or "co64", with "stsc".
class TChunks {
public:
    explicit TChunks(const TAtom& sampleTable)
        : width(sampleTable.Child(FourCC("co64")) ? 8 : 4)
        , offsets(EntriesOf(sampleTable.Child(width == 8 ? FourCC("co64") : FourCC("stco")), width))
        , runs(EntriesOf(sampleTable.Child(FourCC("stsc")), 12))
    {
    }

    std::optional<TMovChunk> Next()
    {
        if (offsets.AtEnd())
            return {};
        // Chunks are numbered from 1, and a run of "stsc" holds until the next run's first chunk.
        // With (1, 3) and (5, 2), chunks 1 to 4 have 3 samples and all later ones 2, as the value
        // is kept between calls.
        for (number++; !runs.AtEnd() && PeekBE32(runs.Peek(4)) <= number; runs.Skip(12))
            samples = PeekBE32(runs.Peek(8), 4);
        // The limit leaves room for adding sample sizes to a damaged 64-bit offset without
        // overflow.
        return TMovChunk { int64_t(std::min<uint64_t>(offsets.ReadBE(width), INT64_MAX / 4)), samples };
    }

private:
    // Must be declared before the offsets, whose initializer uses it.
    const int width;
    TByteReader offsets, runs;
    uint32_t number = 0, samples = 0;
};

// Builds the samples of one track, in decoding order. It serves one reading only, because the
// result is moved out, and the track must outlive it.
class TSampleTableReader {
public:
    TSampleTableReader(const TMovTrack& track, size_t atMost)
        : track(track)
        , table(track.SampleTable)
        , atMost(atMost)
    {
    }

    // Tells whether the table counts single moments of sound instead of packets, that is, whether
    // every step is 1. The runs (44100, 1) and (1, 17) still pass, but (1, 17) alone doesn't.
    bool CountsMoments() const
    {
        TByteReader runs = EntriesOf(table.Child(FourCC("stts")), 8);
        bool areMoments = track.Kind == TMovTrack::Audio && !runs.AtEnd();
        for (bool isFirst = true; areMoments && !runs.AtEnd(); isFirst = false) { // joined recordings have several
            const uint32_t count = runs.ReadBE32(), duration = runs.ReadBE32();
            areMoments = duration == 1 || (!isFirst && count == 1 && runs.AtEnd()); // the last may be made up
        }
        return areMoments;
    }

    std::vector<TIndexedSample> ReadSamples()
    {
        TByteReader sizes = table.Child(FourCC("stsz")).Fields();
        const uint32_t constantSize = sizes.ReadBE32();
        // With one size for all there is no list that could limit the count, so only CheckCount
        // does. It has to run before memory is reserved.
        const auto count = size_t(std::min<int64_t>(sizes.ReadBE32(), constantSize ? INT64_MAX : sizes.Left() / 4));
        CheckCount(count);
        samples.reserve(count);
        for (TChunks chunks(table); auto chunk = chunks.Next();) {
            // Samples lie side by side in their chunk, so each begins where the one before ended.
            // The shorter of the two tables decides how many there are.
            for (uint32_t i = 0; i < chunk->Samples && samples.size() < count; i++)
                chunk->Position += Add(chunk->Position, constantSize ? constantSize : sizes.ReadBE32()).Size;
        }
        // Times go by the position in the list, so the samples must be complete. SortDurations in
        // turn needs the starts set here, and without "ctts" the order of showing is that of
        // decoding.
        ReadTimes();
        if (table.Child(FourCC("ctts")))
            SortDurations();
        ReadSyncSamples();
        return std::move(samples);
    }

    // Chunks are cut into packets of whole blocks, short enough to seek by.
    std::vector<TIndexedSample> ReadSoundBlocks(TMovSoundBlock block)
    {
        constexpr uint32_t longBlock = 160, framesOfPacket = 1024; // a decoder takes long blocks one by one
        // PCM gets 1024 frames a packet and "ima4" 1024 / 64 = 16 blocks. Frames must not be 0,
        // which TMovTrack::ReadSamples checks first.
        const uint32_t together = block.Frames >= longBlock ? 1 : framesOfPacket / block.Frames;
        int64_t start = 0;
        for (TChunks chunks(table); auto chunk = chunks.Next();) {
            // A rest of the chunk that fills no block is dropped. A PCM chunk of 2500 frames
            // becomes packets of 1024, 1024 and 452.
            for (uint32_t left = chunk->Samples / block.Frames; left > 0;) {
                const uint32_t blocks = std::min(left, together);
                CheckCount(samples.size() + 1);
                TIndexedSample& sample = Add(chunk->Position, uint64_t(blocks) * block.Bytes);
                // A unit of time is one frame here, so the frames so far are the start. The table
                // of times isn't needed again.
                sample.Start = start;
                sample.Duration = blocks * block.Frames;
                start += sample.Duration;
                chunk->Position += sample.Size;
                left -= blocks;
            }
        }
        return std::move(samples);
    }

private:
    void CheckCount(size_t count) const
    {
        if (count > atMost)
            track.HandOver("too many samples");
    }

    TIndexedSample& Add(int64_t position, uint64_t size)
    {
        // Checked in 64 bits, before the size is narrowed. The reference returned below holds only
        // until the next sample is added.
        if (size > TByteReader::largestBlock)
            track.HandOver(QString("a sample of %1 bytes").arg(size));
        return samples.emplace_back(TIndexedSample { .Position = position, .Size = uint32_t(size), .IsKey = true });
    }

    void ReadTimes()
    {
        TRuns durations(table.Child(FourCC("stts"))), offsets(table.Child(FourCC("ctts")));
        int64_t decodingTime = 0;
        int32_t duration = 0;
        for (TIndexedSample& sample : samples) {
            // If the table ends early, its last step is repeated. Missing offsets count as 0.
            duration = durations.Next(duration);
            // Only the last sample may have a negative step, since no other one follows it. It
            // gets a duration of 0.
            if (duration < 0 && &sample != &samples.back())
                track.HandOver("its times go back");
            sample.Start = decodingTime + offsets.Next(0);
            sample.Duration = uint32_t(std::max(duration, 0));
            decodingTime += duration;
        }
    }

    // The table has the steps of decoding. Where they are uneven, a picture lasts until the next one is shown instead.
    void SortDurations()
    {
        // The last step is left out of the comparison, as it often differs without the others
        // being uneven.
        if (samples.size() < 2 || std::ranges::all_of(samples.begin(), samples.end() - 1, [&](const auto& sample) {
                return sample.Duration == samples.front().Duration;
            }))
            return;
        std::vector<TIndexedSample*> shown;
        shown.reserve(samples.size());
        for (TIndexedSample& sample : samples)
            shown.push_back(&sample);
        // Pointers are sorted, so the samples themselves stay in the order the decoder needs.
        std::ranges::stable_sort(shown, {}, &TIndexedSample::Start);
        // Has to come before the loop, which may overwrite the duration of the last decoded sample
        // if another one is shown after it. With starts of 0, 300 and 100, the first lasts 100,
        // the third 200, and the second gets the third's old duration.
        shown.back()->Duration = samples.back().Duration;
        for (size_t i = 0; i + 1 < shown.size(); i++)
            shown[i]->Duration = uint32_t(std::min<int64_t>(shown[i + 1]->Start - shown[i]->Start, INT32_MAX));
    }

    // Without the table all are key frames. "stps" names those of open groups.
    void ReadSyncSamples()
    {
        if (track.Kind != TMovTrack::Video || !table.Child(FourCC("stss")) || samples.empty())
            return;
        for (TIndexedSample& sample : samples)
            sample.IsKey = false;
        for (const uint32_t type : { FourCC("stss"), FourCC("stps") }) {
            for (TByteReader numbers = EntriesOf(table.Child(type), 4); !numbers.AtEnd();) {
                // The numbers begin at 1. A 0 wraps around to the largest size_t and fails the
                // comparison like any number that is too large.
                if (const size_t index = numbers.ReadBE32() - size_t(1); index < samples.size())
                    samples[index].IsKey = true;
            }
        }
        if (std::ranges::none_of(samples, [](const TIndexedSample& sample) { return bool(sample.IsKey); }))
            track.HandOver("no key frame is listed");
    }

    const TMovTrack& track;
    const TAtom& table;
    const size_t atMost;
    std::vector<TIndexedSample> samples;
};

// ---- edits, 8.6.6 ---------------------------------------------------------------------------------

// After the pause of the empty edits, one piece of the track is played.
struct TMovEdit {
    Time Pause = 0;
    // From is included, To is not. It stays at INT64_MAX where the edit states no length.
    int64_t From = 0, To = INT64_MAX; // in the track's units
};

std::optional<TMovEdit> ReadEditList(const TMovTrack& track, uint32_t movieTimeScale)
{
    if (track.Edits.Version() != 0)
        track.HandOver("an edit list of version 1");
    std::optional<TMovEdit> edit;
    int64_t pause = 0;
    // An entry is a duration, a start and a rate. The rate is skipped in the loop's step, so that
    // "continue" passes it too.
    for (TByteReader entries = EntriesOf(track.Edits, 12); !entries.AtEnd(); entries.Skip(4)) {
        const uint32_t duration = entries.ReadBE32();
        const auto from = int32_t(entries.ReadBE32());
        // An empty edit has a start of -1 and only adds to the pause.
        if (from < 0) {
            pause += duration;
            continue;
        }
        if (edit)
            track.HandOver("several edits");
        edit = { TimeOfUnits(pause, movieTimeScale), from };
        // The duration counts in movie units. 1200 at a scale of 600 are 2 seconds, or 96000 units
        // of a track at 48000, so an edit from 1024 ends at 97024. A duration of 0 leaves the end
        // open.
        if (duration > 0)
            edit->To = from + UnitsOfTime(TimeOfUnits(duration, movieTimeScale), track.TimeScale);
    }
    return edit;
}

// For HE-AAC the music may count at half the track's rate. One that doesn't fill the track is another song's: some were
// joined.
TMovMusic InUnitsOf(const TMovMusic& music, int64_t trackEnd, int64_t nearEnough)
{
    const int64_t count = music.Delay + music.Length + music.Padding;
    for (const int units : { 1, 2 }) {
        // A delay of 1024, a length of 98464 and a padding of 512 make 100000. If the track ends
        // at 200000, only the factor 2 fits and all three are doubled. A length of 0 can't be
        // compared and passes unchanged.
        if (music.Length == 0 || std::abs(count * units - trackEnd) <= nearEnough)
            return { music.Delay * units, music.Padding * units, music.Length * units };
    }
    return {};
}

// An edit list may count in milliseconds, which would be heard between two songs. So it only chooses among the exact
// ends, unless none is near.
int64_t SoundEndOf(const std::optional<TMovEdit>& edit, std::initializer_list<int64_t> exactEnds, int64_t nearEnough)
{
    if (!edit || edit->To == INT64_MAX)
        return *exactEnds.begin();
    // The ends are tried in the order given, so the music's own end comes before that of the last
    // sample. At 44100 units and a movie scale of 1000, nearEnough is 45, and an edit to 220500
    // chooses an exact end of 220462.
    for (const int64_t end : exactEnds) {
        if (std::abs(edit->To - end) <= nearEnough)
            return end;
    }
    return edit->To;
}

} // namespace

bool KeepsPictureAsItIs(QByteArrayView matrix)
{
    // The matrix goes row by row. 1 and 3 are not 0 when the picture is turned or slanted, 0 is
    // negative when it is mirrored, and 0 and 4 differ when it is stretched one way. A mere shift
    // is let through.
    const auto at = [&](int index) { return int32_t(PeekBE32(matrix, 4 * index)); };
    return at(1) == 0 && at(3) == 0 && at(0) >= 0 && at(0) == at(4);
}

// Gathers what the other methods need, without refusing anything. The atoms kept in the track are
// views, so the bytes of the header must live as long as the track.
TMovTrack ReadMovTrack(TAtom atom, int index)
{
    const TAtom media = atom.Child(FourCC("mdia")), handler = media.Child(FourCC("hdlr")),
                information = media.Child(FourCC("minf"));
    TMovTrack track;
    track.Index = index;
    track.Header = atom.Child(FourCC("tkhd"));
    track.Edits = atom.Child(FourCC("edts")).Child(FourCC("elst"));
    track.References = atom.Child(FourCC("tref"));
    track.DataReferences = information.Child(FourCC("dinf")).Child(FourCC("dref")).From(8);
    track.SampleTable = information.Child(FourCC("stbl"));
    // Behind version, flags and count stands the first entry, the only one used. CheckStructure
    // refuses tracks with more.
    track.Description = track.SampleTable.Child(FourCC("stsd")).From(8).Next().value_or(TAtom());
    track.Kind = KindOf(TByteReader(handler.From(8).Bytes).ReadLE32(), information);
    // The description overrules the handler, and must do so before the name is read, which only
    // text tracks get.
    if (track.Description.Type == FourCC("tx3g"))
        track.Kind = TMovTrack::Text;
    if (track.Kind == TMovTrack::Text)
        track.Name = HandlerNameOf(handler);
    ReadTrackHeader(track);
    ReadMediaHeader(media.Child(FourCC("mdhd")), track);
    track.Flags = FlagsOf(track.Header, atom.Child(FourCC("udta")));
    if (const auto tag = TextFromBytes(media.Child(FourCC("elng")).From(4).Bytes.toByteArray().split('\0').first());
        tag.contains(u'-')) // "pt-BR"; else the header says as much
        track.Language = tag;
    return track;
}

// Throws, so nothing behind a call is run. The message counts tracks from 1.
void TMovTrack::HandOver(const QString& why) const { throw EHandOver(QString("track %1: %2").arg(Index + 1).arg(why)); }

void TMovTrack::CheckStructure() const
{
    constexpr uint32_t isInThisFile = 1;
    if (PeekBE32(SampleTable.Child(FourCC("stsd")).Bytes, 4) > 1)
        HandOver("a second sample description");
    if (SampleTable.Child(FourCC("stz2")))
        HandOver("compact sample sizes");
    // Without the list every picture would count as a key frame, which reordered pictures
    // contradict.
    if (Kind == Video && !SampleTable.Child(FourCC("stss")) && SampleTable.Child(FourCC("ctts")))
        HandOver("reordered pictures, and no list of key frames");
    if (Kind == Video && !KeepsPictureAsItIs(Header.From(MatrixOffsetOf(Header)).Bytes))
        HandOver("a matrix that turns the picture");
    // Next() moves the atom on, so a copy is taken in this const method. An entry of no more than
    // 4 bytes has only version and flags and names no other file.
    if (const auto first = TAtom(DataReferences).Next(); first && first->Bytes.size() > 4) {
        if (!(PeekBE32(first->Bytes) & isInThisFile))
            HandOver("its samples are in another file");
    }
}

// Returns track ids as in the "tkhd" atom, not indexes. An incomplete id at the end is left out.
std::vector<uint32_t> TMovTrack::ChapterTracks() const
{
    std::vector<uint32_t> ids;
    for (TByteReader list(References.Child(FourCC("chap")).Bytes); list.Left() >= 4;)
        ids.push_back(list.ReadBE32());
    return ids;
}

TSampleIndex TMovTrack::ReadSamples(TMovSoundBlock block, size_t atMost) const
{
    TSampleTableReader reader(*this, atMost);
    TSampleIndex index;
    index.Rate = TimeScale;
    // Block matters only for sound that counts moments. Such tables give no usable packet sizes,
    // so without a block the samples can't be laid out.
    if (!reader.CountsMoments())
        index.Samples = reader.ReadSamples();
    else if (block.Frames > 0 && block.Bytes > 0)
        index.Samples = reader.ReadSoundBlocks(block);
    else
        HandOver("the size of its blocks is not stated");
    return index;
}

// Cuts the index to what the edit list plays and returns when the track begins. The song's exact
// delay and length, if given, refine the edit and set SoundEnd.
Time TMovTrack::ApplyEdits(TSampleIndex& index, uint32_t movieTimeScale, std::optional<TMovMusic> song) const
{
    std::vector<TIndexedSample>& samples = index.Samples;
    auto edit = ReadEditList(*this, movieTimeScale);
    if (song && !samples.empty()) {
        const int64_t listedEnd = samples.back().Start + samples.back().Duration;
        // A tenth of a second may be missing between the music's count and the end of the table.
        const TMovMusic music = InUnitsOf(*song, listedEnd, TimeScale / 10);
        // Where no edit hides the encoder's delay, one is made up to do so. Its end is open, so
        // SoundEndOf takes the first exact end.
        if (!edit && music.Delay > 0)
            edit = { 0, music.Delay };
        index.SoundEnd = SoundEndOf(edit, { music.Length > 0 ? music.Delay + music.Length : listedEnd, listedEnd },
            TimeScale / movieTimeScale + 1);
        if (edit)
            edit->To = index.SoundEnd;
    }
    if (!edit)
        return samples.empty() ? 0 : index.StartOf(samples.front());

    // Only the tail is cut. A late picture that stands before one still to be shown is kept, as
    // later pictures may be decoded from it.
    while (!samples.empty() && samples.back().Start >= edit->To)
        samples.pop_back();

    // Before the edit stays what a decoder needs to get there: a key frame, or a second of sound.
    const int64_t needed = edit->From - (Kind == Audio && edit->Pause == 0 ? TimeScale : 0);
    size_t first = 0;
    int64_t firstShown = INT64_MAX;
    // For key frames at 0, 2000 and 4000 and an edit from 3000, decoding begins at 2000. If no key
    // frame is early enough, everything from the first sample stays. The samples are in decoding
    // order, so the first one shown has to be searched for as a minimum.
    for (size_t i = 0; i < samples.size(); i++) {
        if (samples[i].IsKey && samples[i].Start <= needed)
            first = i;
        if (samples[i].Start >= edit->From)
            firstShown = std::min(firstShown, samples[i].Start);
    }
    samples.erase(samples.begin(), samples.begin() + ptrdiff_t(first));
    // A text track may have nothing left to show. Sound or pictures without a sample in the edit
    // mean that the list doesn't fit the track.
    if (Kind != Text && firstShown == INT64_MAX && !samples.empty())
        HandOver("its edit begins behind its samples");
    if (Kind == Video && edit->Pause > 0 && !samples.empty() && samples.front().Start < edit->From)
        HandOver("pictures are cut off behind a pause"); // only what lies before 0 can be hidden

    // Many writers forget that reordered pictures come late. The first one is shown at once.
    index.Offset = edit->Pause - index.Length(Kind == Video ? firstShown : edit->From);
    // With no pause, an edit from 1001 and a first picture at 2002, the offset takes off 2002
    // units for video, but 1001 for sound.
    return edit->Pause;
}
