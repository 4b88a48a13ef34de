/*
 * Reads what comes before and around the clusters of a Matroska file into a TMkvSegment:
 * information, tracks, chapters, fonts and the places of the cues. ReadMkvSegment checks the
 * document header, then a TSegmentReader walks the segment's children up to the first cluster and
 * follows the seek heads to the rest. It loads the children it wants as blocks and passes them to
 * readers from a table, which walk them with TElement::Next. An empty result means the stream
 * doesn't begin as such a file, while EHandOver gives up a file that was recognised. ReadMkvCues
 * is a separate step, since it needs the CuePositions, Start and FirstCluster gathered here.
 */
#include "demux/matroska/MkvSegment.h"

#include "demux/Unpacking.h"
#include "demux/matroska/Ebml.h"
#include "demux/matroska/MkvCodecs.h"
#include "platform/filters/SubtitlePackets.h"
#include "platform/text/CodePage.h"

#include <QLocale>

namespace {

// These bounds go to Inflated, so that a small compressed block can't ask for unbounded memory. A
// frame may grow to 64 MiB, a codec description to 1 MiB.
constexpr qsizetype largestFrame = 64 << 20, largestCodecPrivate = 1 << 20; // once inflated
constexpr size_t mostEncodings = 4, mostTracks = 1000, mostSeekEntries = 256, mostCues = 1'000'000,
                 mostChapters = 10'000;
// Bounds the recursion of ReadChapterAtoms, whose depth the file decides.
constexpr int deepestChapter = 16;
constexpr int64_t longestCodecDelay = 500'000'000; // ns; real ones are a few frames

// ---- the header of the document -------------------------------------------------------------------

constexpr uint32_t readVersionId = 0x42F7, maxIdLengthId = 0x42F2, maxSizeLengthId = 0x42F3, docTypeId = 0x4282,
                   docTypeReadVersionId = 0x4285;

// Throws EHandOver unless the type is there and is "matroska". The version fields may be missing:
// one that is absent leaves isReadable true, and one bad value is enough to make it false for
// good.
void CheckDocument(TElement header)
{
    QByteArray type;
    bool isReadable = true;
    while (auto element = header.Next()) {
        // clang-format off
        switch (element->Id()) {
        case docTypeId:            type = element->Text(); break;
        case readVersionId:        isReadable &= element->Number() == 1; break;
        case maxIdLengthId:        isReadable &= element->Number() == 4; break;
        case maxSizeLengthId:      isReadable &= element->Number() == 8; break;
        case docTypeReadVersionId: isReadable &= element->Number() <= 2; break;
        }
        // clang-format on
    }
    // The type is judged before the versions, so a WebM file is reported by its type whatever its
    // versions say. A type of any length adds at most 32 characters to the message.
    if (type != "matroska")
        throw EHandOver(QString("document type %1").arg(QString::fromLatin1(type.left(32))));
    if (!isReadable)
        throw EHandOver("a later version of Matroska");
}

// ---- information, section 5.1.2 -------------------------------------------------------------------

constexpr uint32_t timestampScaleId = 0x2AD7B1, durationId = 0x4489;

void ReadInfo(TElement info, TMkvSegment& segment)
{
    while (auto element = info.Next()) {
        // A scale of zero is passed over and the earlier value stays, because TMkvSegment::TimeOf
        // divides by it.
        if (element->Id() == timestampScaleId && element->Count() > 0)
            segment.TimestampScale = element->Count();
        else if (element->Id() == durationId)
            segment.Duration = std::clamp(element->Float(), 0.0, 1e18);
    }
}

// ---- tracks, section 5.1.4 ------------------------------------------------------------------------

constexpr uint32_t trackEntryId = 0xAE, trackNumberId = 0xD7, trackTypeId = 0x83, codecIdId = 0x86,
                   codecPrivateId = 0x63A2, codecDelayId = 0x56AA, flagDefaultId = 0x88, flagForcedId = 0x55AA,
                   flagCommentaryId = 0x55AF, languageId = 0x22B59C, languageTagId = 0x22B59D, nameId = 0x536E,
                   defaultDurationId = 0x23E383, trackTimestampScaleId = 0x23314F;
constexpr uint32_t videoId = 0xE0, pixelWidthId = 0xB0, pixelHeightId = 0xBA, displayWidthId = 0x54B0,
                   displayHeightId = 0x54BA, displayUnitId = 0x54B2, frameRateId = 0x2383E3, stereoModeId = 0x53B8,
                   projectionId = 0x7670, colourId = 0x55B0, matrixCoefficientsId = 0x55B1, rangeId = 0x55B9,
                   transferId = 0x55BA;
constexpr uint32_t audioId = 0xE1, channelsId = 0x9F, samplingFrequencyId = 0xB5, outputSamplingFrequencyId = 0x78B5,
                   bitDepthId = 0x6264;
constexpr uint32_t contentEncodingsId = 0x6D80, contentEncodingId = 0x6240, encodingOrderId = 0x5031,
                   encodingScopeId = 0x5032, encodingTypeId = 0x5033, compressionId = 0x5034, compAlgoId = 0x4254,
                   compSettingsId = 0x4255;

std::optional<Colour> ReadColour(TElement colour)
{
    // The codes start as unspecified, so ColourOfCodes is told of a missing matrix or transfer in
    // the same way as of one the file itself leaves open. A range other than 1 or 2 leaves isFull
    // empty.
    constexpr int unspecified = 2, broadcastRange = 1, fullRange = 2;
    int matrix = unspecified, transfer = unspecified;
    std::optional<bool> isFull;
    while (auto element = colour.Next()) {
        if (element->Id() == matrixCoefficientsId)
            matrix = element->Count();
        else if (element->Id() == transferId)
            transfer = element->Count();
        else if (element->Id() == rangeId && (element->Count() == broadcastRange || element->Count() == fullRange))
            isFull = element->Count() == fullRange;
    }
    return ColourOfCodes(matrix, transfer, isFull);
}

void ReadVideo(TElement video, TMkvTrack& track)
{
    // With this unit the display width and height can't be taken as a size, so HasDisplaySize
    // becomes false although both numbers are still stored.
    constexpr int unknownUnit = 4;
    while (auto element = video.Next()) {
        // clang-format off
        switch (element->Id()) {
        case pixelWidthId:    track.PixelWidth = element->Count(); break;
        case pixelHeightId:   track.PixelHeight = element->Count(); break;
        case displayWidthId:  track.DisplayWidth = element->Count(); break;
        case displayHeightId: track.DisplayHeight = element->Count(); break;
        case displayUnitId:   track.HasDisplaySize = element->Count() != unknownUnit; break;
        case colourId:        track.Colours = ReadColour(*element); break;
        case projectionId:    track.Unread = "a projection"; break;
        case stereoModeId:
            if (element->Number() != 0)
                track.Unread = "pictures for two eyes";
            break;
        case frameRateId:
            // The frame rate is only a fallback: 25 gives 1e9 / 25 = 40,000,000 ns. A default
            // duration read earlier blocks it here, and one read later overwrites it in
            // ReadTrackEntry, so the order in the file doesn't matter. The lower bound keeps out a
            // division by zero and negative rates.
            if (element->Float() > 0.001 && !track.DefaultDuration)
                track.DefaultDuration = std::llround(1e9 / element->Float());
            break;
        }
        // clang-format on
    }
}

void ReadAudio(TElement audio, TMkvTrack& track)
{
    while (auto element = audio.Next()) {
        // clang-format off
        switch (element->Id()) {
        case channelsId:                track.Channels = element->Count(); break;
        case bitDepthId:                track.BitDepth = element->Count(); break;
        case samplingFrequencyId:       track.SamplingFrequency = element->Float(); break;
        case outputSamplingFrequencyId: track.OutputSamplingFrequency = element->Float(); break;
        }
        // clang-format on
    }
}

void ReadCompression(TElement compression, TMkvContentEncoding& encoding)
{
    while (auto element = compression.Next()) {
        if (element->Id() == compAlgoId)
            encoding.Algorithm = element->Count();
        else if (element->Id() == compSettingsId)
            encoding.Settings = element->Bytes().toByteArray();
    }
}

TMkvContentEncoding ReadContentEncoding(TElement parent)
{
    // Elements the file leaves out keep the defaults of TMkvContentEncoding, and the caller judges
    // those like values that were read.
    TMkvContentEncoding encoding;
    while (auto element = parent.Next()) {
        // clang-format off
        switch (element->Id()) {
        case encodingOrderId: encoding.Order = element->Count(); break;
        case encodingScopeId: encoding.Scope = element->Count(); break;
        case encodingTypeId:  encoding.IsEncryption = element->Number() != 0; break;
        case compressionId:   ReadCompression(*element, encoding); break;
        }
        // clang-format on
    }
    return encoding;
}

// Collects the steps that Decode has to undo. A step that is encrypted, of an unknown algorithm or
// beyond the fourth isn't stored but leaves its reason in track.Unread.
void ReadContentEncodings(TElement encodings, TMkvTrack& track)
{
    while (auto element = encodings.Next()) {
        if (element->Id() != contentEncodingId)
            continue;
        const TMkvContentEncoding encoding = ReadContentEncoding(*element);
        // Decode takes whatever isn't StrippedHeader for zlib, so no third algorithm may get into
        // track.Encodings.
        const bool isKnown = encoding.Algorithm == encoding.Zlib || encoding.Algorithm == encoding.StrippedHeader;
        if (encoding.IsEncryption)
            track.Unread = "encryption";
        else if (!isKnown || track.Encodings.size() == mostEncodings)
            track.Unread = "an unknown compression";
        else
            track.Encodings.push_back(encoding);
    }
    // The writer applied the lowest order first, so undoing starts with the highest. With header
    // stripping at order 0 and zlib at order 1, a frame is inflated first and then gets its header
    // back. Decode relies on this sorting.
    std::ranges::stable_sort(track.Encodings, std::greater(), &TMkvContentEncoding::Order);
}

// A tag that names no region and no script says no more than the language's three letters do.
QByteArray ShortLanguageTag(const QByteArray& tag)
{
    // A plain "de" becomes "ger", the bibliographic code, which is the style of the older language
    // element. "pt-BR" stays whole because of its hyphen, and a tag Qt doesn't know stays as it is
    // because the letters come out empty.
    const QLocale::Language language = QLocale::codeToLanguage(QString::fromLatin1(tag));
    const QString letters = QLocale::languageToCode(language, QLocale::ISO639Part2B);
    return tag.contains('-') || letters.isEmpty() ? tag : letters.toLatin1();
}

// Elements may come in any order, so whatever depends on two of them waits until the loop is over:
// the forced flag on the type, the language on both its forms, the codec description on the
// encodings.
TMkvTrack ReadTrackEntry(TElement entry)
{
    TMkvTrack track;
    QByteArray languageTag;
    while (auto element = entry.Next()) {
        // clang-format off
        switch (element->Id()) {
        case trackNumberId:      track.Number = element->Count(); break;
        case trackTypeId:        track.Type = element->Count(); break;
        case codecIdId:          track.CodecId = element->Text(); break;
        case codecPrivateId:     track.CodecPrivate = element->Bytes().toByteArray(); break;
        case flagDefaultId:      track.Flags.isDefault = element->Number() != 0; break;
        case flagForcedId:       track.Flags.isForced = element->Number() != 0; break;
        case flagCommentaryId:   track.Flags.isComment = element->Number() != 0; break;
        case languageTagId:      languageTag = element->Text(); break;
        case languageId:         track.Language = element->Text(); break;
        case nameId:             track.Name = TextFromBytes(element->Text()); break;
        case videoId:            ReadVideo(*element, track); break;
        case audioId:            ReadAudio(*element, track); break;
        case contentEncodingsId: ReadContentEncodings(*element, track); break;
        case defaultDurationId:
            if (element->Number() != 0)
                track.DefaultDuration = element->Number();
            break;
        case codecDelayId:
            // The bound is half a second. A longer delay isn't stored, and the track is marked as
            // unread instead.
            if (element->Number() <= longestCodecDelay)
                track.CodecDelay = element->Number();
            else
                track.Unread = "an unlikely codec delay";
            break;
        case trackTimestampScaleId:
            if (element->Float() != 1)
                track.Unread = "a time scale of its own";
            break;
        }
        // clang-format on
    }
    track.Flags.isForced &= track.Type == TMkvTrack::Subtitle; // some writers flag all sound
    // The newer tag wins over the three letters, whichever of them came first in the file.
    if (!languageTag.isEmpty())
        track.Language = ShortLanguageTag(languageTag);
    // Decodes the description in place, which must wait for the encodings because they may follow
    // it in the entry. An empty one is left alone, else a stripped header would be put before
    // nothing and look like a description.
    if (!track.CodecPrivate.isEmpty() && !track.Decode(track.CodecPrivate, TMkvContentEncoding::PrivateData))
        track.Unread = "a damaged codec description";
    return track;
}

void ReadTracks(TElement tracks, TMkvSegment& segment)
{
    while (auto element = tracks.Next()) {
        if (element->Id() != trackEntryId)
            continue;
        // The check comes before the push, so exactly 1000 tracks pass and the next one gives up
        // the file.
        if (segment.Tracks.size() == mostTracks)
            throw EHandOver("too many tracks");
        segment.Tracks.push_back(ReadTrackEntry(*element));
    }
}

// The variant for playback. ReadMkvNames uses plain ReadTracks, so it can list tracks without
// putting them through CheckMkvCodec.
void ReadPlayableTracks(TElement tracks, TMkvSegment& segment)
{
    ReadTracks(tracks, segment);
    std::ranges::for_each(segment.Tracks, CheckMkvCodec); // before megabytes of fonts are read
}

// ---- cues, section 5.1.5 --------------------------------------------------------------------------

constexpr uint32_t cuePointId = 0xBB, cueTimeId = 0xB3, cueTrackPositionsId = 0xB7, cueTrackId = 0xF7,
                   cueClusterPositionId = 0xF1, cueRelativePositionId = 0xF0, cueDurationId = 0xB2;

TMkvCueEntry ReadCueTrackPositions(TElement positions, int64_t segmentStart)
{
    TMkvCueEntry cue;
    while (auto element = positions.Next()) {
        // clang-format off
        switch (element->Id()) {
        case cueTrackId:            cue.Track = element->Count(); break;
        // The file counts from the start of the segment's content, while the rest of the code uses
        // places in the stream. With a segment start of 52, a stored 4000 becomes 4052.
        case cueClusterPositionId:  cue.Cluster = segmentStart + element->Number(); break;
        case cueRelativePositionId: cue.RelativePosition = element->Number(); break;
        case cueDurationId:         cue.Duration = element->Number(); break;
        }
        // clang-format on
    }
    return cue;
}

// Appends one entry for each track position in the point. They all share the point's time, which
// may come after them, so it is filled in at the end.
void ReadCuePoint(TElement point, int64_t segmentStart, std::vector<TMkvCueEntry>& cues)
{
    const size_t first = cues.size();
    std::optional<int64_t> timestamp;
    while (auto element = point.Next()) {
        if (element->Id() == cueTimeId)
            timestamp = element->Number();
        else if (element->Id() == cueTrackPositionsId)
            cues.push_back(ReadCueTrackPositions(*element, segmentStart));
    }
    // Without a time the entries just added are taken back. The span below is then empty, so the
    // missing timestamp is never dereferenced.
    if (!timestamp)
        cues.resize(first);
    for (TMkvCueEntry& cue : std::span(cues).subspan(first))
        cue.Timestamp = *timestamp;
}

// ---- attachments, section 5.1.6 -------------------------------------------------------------------

constexpr uint32_t attachedFileId = 0x61A7, fileNameId = 0x466E, fileMediaTypeId = 0x4660, fileDataId = 0x465C;

void ReadAttachedFile(TElement file, TMkvSegment& segment)
{
    QByteArray name, type;
    // Only a view into the block of attachments. The bytes are copied further down, once the file
    // is known to be a font, so other large attachments cost no second copy.
    QByteArrayView data;
    while (auto element = file.Next()) {
        // clang-format off
        switch (element->Id()) {
        case fileNameId:      name = element->Text(); break;
        case fileMediaTypeId: type = element->Text().toLower(); break;
        case fileDataId:      data = element->Bytes(); break;
        }
        // clang-format on
    }
    // One picture among the attachments gives up the whole file, not just the attachment.
    if (type.startsWith("image/"))
        throw EHandOver("a cover picture");
    if (IsFontFile(name, type) && !data.isEmpty())
        segment.Fonts.push_back({ name, data.toByteArray() });
}

void ReadAttachments(TElement attachments, TMkvSegment& segment)
{
    while (auto element = attachments.Next()) {
        if (element->Id() == attachedFileId)
            ReadAttachedFile(*element, segment);
    }
}

// ---- chapters, section 5.1.7 ----------------------------------------------------------------------

constexpr uint32_t editionEntryId = 0x45B9, editionFlagDefaultId = 0x45DB, chapterAtomId = 0xB6,
                   chapterTimeStartId = 0x91, chapterDisplayId = 0x80, chapStringId = 0x85, chapLanguageId = 0x437C,
                   chapLanguageTagId = 0x437D;

struct TChapterName {
    QString Text;
    bool IsUnderstood = false; // by who sits here
};

TChapterName ReadChapterDisplay(TElement display)
{
    TChapterName name;
    // The language that counts when the display names none.
    QByteArray language = "eng";
    while (auto element = display.Next()) {
        if (element->Id() == chapStringId)
            name.Text = TextFromBytes(element->Text());
        else if (element->Id() == chapLanguageId || element->Id() == chapLanguageTagId)
            language = element->Text();
    }
    // Only the part before the hyphen is compared, so "pt-BR" counts as Portuguese. The other side
    // is the language of the default QLocale.
    const auto spoken = QLocale::codeToLanguage(QString::fromLatin1(language.split('-').first()));
    name.IsUnderstood = spoken == QLocale().language();
    return name;
}

// Picks one name of several: the first in the user's language, else the first that isn't empty.
// With "Anfang" in German and then "Opening" in English, an English user gets "Opening" and a
// French one "Anfang". Chapters nested in the atom are left to ReadChapterAtoms.
TDemuxChapter ReadChapterAtom(TElement atom)
{
    TDemuxChapter chapter;
    bool isUnderstood = false;
    while (auto element = atom.Next()) {
        // From nanoseconds to units of 100 ns: a start at 90 s is stored as 90,000,000,000 and
        // becomes 900,000,000.
        if (element->Id() == chapterTimeStartId)
            chapter.Start = element->Number() / 100;
        if (element->Id() != chapterDisplayId || isUnderstood)
            continue;
        const TChapterName name = ReadChapterDisplay(*element);
        isUnderstood = name.IsUnderstood;
        if (isUnderstood || chapter.Name.isEmpty())
            chapter.Name = name.Text;
    }
    return chapter;
}

// A chapter within another has a plus sign before its name, one for each level.
void ReadChapterAtoms(TElement parent, int depth, std::vector<TDemuxChapter>& chapters)
{
    // Parents come before their children in one flat list. The vector is shared by all levels, so
    // the limit holds for the whole edition and not for each level.
    while (auto element = parent.Next()) {
        if (element->Id() != chapterAtomId || chapters.size() >= mostChapters)
            continue;
        chapters.push_back(ReadChapterAtom(*element));
        // At depth 2 the name "Duel" becomes "++ Duel". The outermost chapters have depth 0 and
        // keep their names bare.
        if (depth > 0)
            chapters.back().Name.prepend(QString(depth, '+') + ' ');
        // ReadChapterAtom took its own copy of the element, so this second walk over the same atom
        // starts at its first child again.
        if (depth < deepestChapter)
            ReadChapterAtoms(*element, depth + 1, chapters);
    }
}

// The first flag decides, and an edition without one isn't the default.
bool IsDefaultEdition(TElement edition)
{
    while (auto element = edition.Next()) {
        if (element->Id() == editionFlagDefaultId)
            return element->Number() != 0;
    }
    return false;
}

// Editions are several ways to divide the film. The default one counts, else the first.
void ReadChapters(TElement chapters, TMkvSegment& segment)
{
    std::optional<TElement> chosen;
    bool isDefault = false;
    while (auto element = chapters.Next()) {
        // Once a default edition is found, isDefault stays true and all later editions are
        // skipped, even if they claim to be the default too.
        if (element->Id() != editionEntryId || isDefault)
            continue;
        isDefault = IsDefaultEdition(*element);
        if (isDefault || !chosen)
            chosen = element;
    }
    if (chosen)
        ReadChapterAtoms(*chosen, 0, segment.Chapters);
}

// ---- the segment, and its seek heads: section 5.1.1 -----------------------------------------------

constexpr uint32_t seekId = 0x4DBB, seekIdId = 0x53AB, seekPositionId = 0x53AC;

using TChildReaders = std::map<uint32_t, void (*)(TElement, TMkvSegment&)>;

// Walks the children of one segment and passes each wanted kind to its reader from the table, at
// most once. Which kinds are wanted is up to the caller. Read is meant to run once per object, as
// the sets of what was read are not cleared.
class TSegmentReader {
public:
    TSegmentReader(TByteReader& stream, TMkvSegment& segment, TChildReaders readers)
        : stream(stream)
        , segment(segment)
        , readers(std::move(readers))
    {
    }

    // First goes through the headers in file order, then visits what the seek heads list, such as
    // chapters or attachments written behind the clusters.
    void Read()
    {
        ReadToFirstCluster();
        // Goes by index and copies the entry, because ReadChild may append to the list and move
        // its memory, which would break iterators and references.
        for (size_t i = 0; i < listed.size(); i++) { // a seek head may list another
            const auto [id, position] = listed[i];
            if (kindsRead.contains(id))
                continue;
            stream.SeekTo(position);
            // An entry may be wrong. Only an element that really has the listed identifier is
            // read, the others are passed over in silence.
            if (const auto head = ReadElementHead(stream); head && head->Id == id)
                ReadChild(*head, position);
        }
    }

private:
    void ReadToFirstCluster()
    {
        for (int64_t position = segment.Start; stream.SeekTo(position);) {
            const auto head = ReadElementHead(stream);
            // Clusters are tested before the open end, since a cluster of unknown size is no
            // obstacle: nothing behind it is needed here.
            if (head && head->Id == clusterId) {
                segment.FirstCluster = position;
                return;
            }
            // An element of unknown size gives no place for the next one, so the walk can't go on.
            if (!head || head->IsOpenEnded)
                break;
            ReadChild(*head, position);
            // The next place comes from the head and not from the stream, so it makes no
            // difference how much of this child was read.
            position = head->End();
        }
        throw EHandOver("the headers lead to no cluster");
    }

    // Cues are only noted here, for ReadMkvCues. Seek heads are told apart by their place, because
    // a file may have several and each counts, but one that lists itself or an earlier one must
    // not run in circles. Other kinds are read once, and those not in the table are never loaded.
    void ReadChild(const TElementHead& head, int64_t position)
    {
        if (head.Id == cuesId)
            segment.CuePositions.insert(position);
        else if (head.Id == seekHeadId && seekHeadsRead.insert(position).second)
            ReadSeekHead({ head.Id, ValueOf(head) });
        else if (readers.contains(head.Id) && kindsRead.insert(head.Id).second)
            readers.at(head.Id)({ head.Id, ValueOf(head) }, segment);
    }

    QByteArray ValueOf(const TElementHead& head)
    {
        // Compares the smaller of the stated size and what is left of the stream, so an overlong
        // size near the end isn't refused for its number alone.
        if (std::min(head.Size, stream.Left()) > TByteReader::largestBlock)
            throw EHandOver(QString("a header of %1 bytes").arg(head.Size));
        return stream.ReadBlock(head.Size);
    }

    void ReadSeekHead(TElement seekHead)
    {
        while (auto seek = seekHead.Next()) {
            // Places of cues count towards the limit too, as ReadSeek puts them into CuePositions
            // instead of the list.
            if (seek->Id() == seekId && listed.size() + segment.CuePositions.size() < mostSeekEntries)
                ReadSeek(*seek);
        }
    }

    void ReadSeek(TElement seek)
    {
        uint32_t id = 0;
        int64_t position = 0;
        while (auto element = seek.Next()) {
            if (element->Id() == seekIdId)
                id = uint32_t(element->Number());
            else if (element->Id() == seekPositionId)
                position = segment.Start + element->Number();
        }
        // Cues go straight to CuePositions, without a visit. Clusters and tags are dropped, as
        // nothing here reads them, and so don't use up the limit.
        if (id == cuesId)
            segment.CuePositions.insert(position);
        else if (id != clusterId && id != tagsId)
            listed.emplace_back(id, position);
    }

    // The stream and the segment belong to the caller and must outlive the reader. The segment is
    // filled in step by step, so what was read before an exception is still there.
    TByteReader& stream;
    TMkvSegment& segment;
    const TChildReaders readers;
    std::vector<std::pair<uint32_t, int64_t>> listed; // identifier and place
    std::set<int64_t> seekHeadsRead;
    std::set<uint32_t> kindsRead;
};

} // namespace

// Undoes the encodings whose scope includes the given one, in the order ReadContentEncodings
// sorted them. False means a block couldn't be inflated within the limit, and data may then be
// half decoded, with earlier steps already undone.
bool TMkvTrack::Decode(QByteArray& data, TMkvContentEncoding::TScope scope) const
{
    const qsizetype largest = scope == TMkvContentEncoding::Frames ? largestFrame : largestCodecPrivate;
    for (const TMkvContentEncoding& encoding : Encodings) {
        // Scope is a set of bits, so one encoding can cover both frames and the codec description.
        if (!(encoding.Scope & scope))
            continue;
        // The settings hold the bytes every block began with. With 4 of them, a stored block of
        // 100 bytes becomes 104.
        if (encoding.Algorithm == encoding.StrippedHeader)
            data = encoding.Settings + data;
        else if (auto inflated = Inflated(data, largest))
            data = std::move(*inflated);
        else
            return false;
    }
    return true;
}

// From the file's ticks to units of 100 ns. With a scale of 1,000,000 ns, 1500 ticks give
// 15,000,000, which is 1.5 s.
Time TMkvSegment::TimeOf(int64_t timestamp) const
{
    constexpr int64_t most = INT64_MAX / 16;
    // The clamp comes before the multiplication, so the product stays within a sixteenth of the
    // range of int64_t and can't overflow. It also leaves callers room to add times. The scale
    // must not be zero, which ReadInfo sees to for values from the file.
    return std::clamp(timestamp, -most / TimestampScale, most / TimestampScale) * TimestampScale / 100;
}

std::optional<TMkvSegment> ReadMkvSegment(TByteReader& stream)
{
    const auto header = ReadElementHead(stream);
    // An empty result says this is no Matroska file at all. Trouble found later is thrown instead.
    if (!header || header->Id != ebmlHeaderId)
        return {};
    CheckDocument({ header->Id, stream.View(header->Size) });
    const auto head = ReadElementHead(stream);
    if (!head || head->Id != segmentId)
        return {};
    TMkvSegment segment;
    segment.Start = head->Start;
    const TChildReaders readers { { infoId, ReadInfo }, { tracksId, ReadPlayableTracks }, { chaptersId, ReadChapters },
        { attachmentsId, ReadAttachments } };
    TSegmentReader(stream, segment, readers).Read();
    return segment;
}

// Gathers tracks and chapters only, for someone else who plays the file. It skips CheckDocument
// and the codec check, so it also works for files that ReadMkvSegment gives up, such as WebM.
TMkvSegment ReadMkvNames(TByteReader& stream)
{
    // Stands outside the try block, so that it keeps the tracks read before an exception, for
    // example when no cluster is found.
    TMkvSegment segment;
    try {
        const auto header = ReadElementHead(stream);
        const auto head = header && stream.Skip(header->Size) ? ReadElementHead(stream) : std::nullopt;
        if (head && head->Id == segmentId) {
            segment.Start = head->Start;
            TSegmentReader(stream, segment, { { tracksId, ReadTracks }, { chaptersId, ReadChapters } }).Read();
        }
    } catch (const std::exception&) {
        // What was read until then counts.
    }
    return segment;
}

// Reads the cues from all places noted in the segment and returns them sorted by time. Places that
// turn out to hold something else are skipped.
std::vector<TMkvCueEntry> ReadMkvCues(TByteReader& stream, const TMkvSegment& segment)
{
    std::vector<TMkvCueEntry> cues;
    for (const int64_t position : segment.CuePositions) {
        stream.SeekTo(position);
        const auto head = ReadElementHead(stream);
        if (!head || head->Id != cuesId)
            continue;
        // The block needs a name of its own, as the elements in the loop look into it until the
        // last point is read.
        const QByteArray value = stream.ReadBlock(head->Size);
        for (TElement points(cuesId, value); auto point = points.Next();) {
            if (point->Id() == cuePointId && cues.size() < mostCues)
                ReadCuePoint(*point, segment.Start, cues);
        }
    }
    // Drops cues that lead before the first cluster or past the end of the stream. A negative size
    // means that the length isn't known, and then only the first test applies.
    std::erase_if(cues, [&](const TMkvCueEntry& cue) {
        return cue.Cluster < segment.FirstCluster || (stream.Size() >= 0 && cue.Cluster >= stream.Size());
    });
    // Stable, so cues of the same time, such as those for several tracks in one point, keep the
    // order of the file.
    std::ranges::stable_sort(cues, {}, &TMkvCueEntry::Timestamp);
    return cues;
}
