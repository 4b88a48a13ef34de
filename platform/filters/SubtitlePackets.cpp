#include "platform/filters/SubtitlePackets.h"

#include "platform/filters/Container.h"
#include "platform/text/CodePage.h"

#include <QStringDecoder>
#include <QtEndian>

namespace {

constexpr Time disorder = second / 2; // files aren't strictly in order
constexpr int mostPackets = 100'000;  // should the times be damaged

QByteArray Tag(const AVStream& stream, const char* key)
{
    const auto* entry = av_dict_get(stream.metadata, key, nullptr, 0);
    return entry ? entry->value : "";
}

// For each character: 1 bold, 2 italic, 4 underlined.
std::vector<uint8_t> ReadStyleBoxes(QByteArrayView boxes, size_t characters)
{
    constexpr qsizetype boxHead = 8, firstRecord = 10, recordSize = 12;
    std::vector<uint8_t> flags(characters);
    while (boxes.size() >= boxHead) {
        const qsizetype size = qFromBigEndian<uint32_t>(boxes.data());
        if (size < boxHead || size > boxes.size())
            break;
        const bool isStyle = boxes.sliced(4).startsWith("styl");
        for (qsizetype at = firstRecord; isStyle && at + recordSize <= size; at += recordSize) {
            const char* record = boxes.data() + at;
            const size_t end = std::min<size_t>(qFromBigEndian<uint16_t>(record + 2), characters);
            for (size_t i = qFromBigEndian<uint16_t>(record); i < end; i++)
                flags[i] = uint8_t(record[6]);
        }
        boxes = boxes.sliced(size);
    }
    return flags;
}

bool IsShown(const AVStream* stream)
{
    return stream->discard != AVDISCARD_ALL && stream->codecpar->codec_type == AVMEDIA_TYPE_SUBTITLE;
}

struct ListedLine {
    int64_t Cluster; // the byte where it begins
    Time Start;
    int Stream;
    int64_t Stamp;

    auto operator<=>(const ListedLine&) const = default;
};

// Those that may still be seen at the key frame, and the last one before, where "Previous subtitle line" goes. In the
// order of the file. From `from` on none is missing.
std::vector<ListedLine> ListLines(
    const Container& container, Time& from, Time keyFrame, const std::vector<LongSubtitle>& lasting)
{
    const Time earliest = from;
    const Time to = keyFrame + disorder;
    const auto isOver = [&](Time start) {
        const auto isThis = [start](const LongSubtitle& line) { return line.start == start; };
        const auto runsOn = [&](const LongSubtitle& line) {
            return isThis(line) && line.end > keyFrame + container.StartTime();
        };
        return std::ranges::any_of(lasting, isThis) && std::ranges::none_of(lasting, runsOn);
    };
    std::vector<ListedLine> lines;
    for (AVStream* stream : container.Streams()) {
        for (const LongSubtitle& line : lasting) {
            const Time start = line.start - container.StartTime(), end = line.end - container.StartTime();
            if (!IsShown(stream) || start >= earliest || end <= to)
                continue;
            const int64_t stamp = av_rescale_q(line.start, graphTime, stream->time_base);
            const int index = av_index_search_timestamp(stream, stamp, AVSEEK_FLAG_ANY);
            if (const AVIndexEntry* entry = avformat_index_get_entry(stream, index); entry && entry->timestamp == stamp)
                lines.push_back({ entry->pos, start, stream->index, stamp });
        }
        const int64_t first = av_rescale_q(earliest + container.StartTime(), graphTime, stream->time_base);
        const AVCodecDescriptor* about = avcodec_descriptor_get(stream->codecpar->codec_id);
        const bool isText = about && (about->props & AV_CODEC_PROP_TEXT_SUB); // pictures may use those of earlier ones
        std::optional<ListedLine> last;
        int index = IsShown(stream) ? av_index_search_timestamp(stream, first, AVSEEK_FLAG_ANY) : -1;
        while (const AVIndexEntry* entry = avformat_index_get_entry(stream, index++)) {
            const Time start = av_rescale_q(entry->timestamp, stream->time_base, graphTime) - container.StartTime();
            if (start > to)
                break;
            const ListedLine line { entry->pos, start, stream->index, entry->timestamp };
            if (isText && isOver(start + container.StartTime()))
                last = line;
            else
                lines.push_back(line);
        }
        if (last) {
            lines.push_back(*last);
            from = std::max(from, last->Start);
        }
    }
    std::ranges::sort(lines);
    return lines;
}

bool Always() { return true; }

// Keeps the subtitles up to that time. With a line, it stops at the first picture or sound behind that.
bool ReadUntil(Container& container, Time end, std::vector<PacketPtr>& subtitles, const ListedLine* line = nullptr,
    const std::function<bool()>& mayGoOn = Always)
{
    bool isFound = false;
    for (int count = 0; count < mostPackets; count++) {
        PacketPtr packet = mayGoOn() ? container.Read() : nullptr;
        if (!packet)
            return false;
        const bool isSubtitle = IsShown(container.Streams()[size_t(packet->stream_index)]);
        if (!isSubtitle && (isFound || container.TimeOf(*packet) > end))
            break;
        isFound |= line && packet->stream_index == line->Stream && packet->pts == line->Stamp;
        if (isSubtitle)
            subtitles.push_back(std::move(packet));
    }
    return true;
}

// Only the clusters that hold a line are read, each as far as its last one: the film between them may be 100 MB.
bool ReadListed(Container& container, Time& from, Time keyFrame, const std::vector<LongSubtitle>& lasting,
    std::vector<PacketPtr>& subtitles)
{
    const std::vector<ListedLine> lines = ListLines(container, from, keyFrame, lasting);
    for (size_t i = 0; i < lines.size(); i++) {
        const ListedLine& line = lines[i];
        if (i + 1 < lines.size() && lines[i + 1].Cluster == line.Cluster)
            continue;
        AVStream& stream = *container.Streams()[size_t(line.Stream)];
        const int entry = av_index_search_timestamp(&stream, line.Stamp, AVSEEK_FLAG_ANY);
        if (entry < 0 || !container.JumpToSubtitle(stream, entry)
            || !ReadUntil(container, line.Start + disorder, subtitles, &line))
            return false;
    }
    return true;
}

// Without an index all that lies between is read. Its pictures are most of the bytes, and the sound tells the time as
// well.
bool ReadAll(Container& container, Time from, Time to, std::vector<PacketPtr>& subtitles, bool isUnderWay = false,
    const std::function<bool()>& mayGoOn = Always)
{
    if (!isUnderWay && !container.Seek(from))
        return false;
    const auto isRead = [](AVMediaType kind) {
        return [kind](AVStream* stream) {
            return stream->discard != AVDISCARD_ALL && stream->codecpar->codec_type == kind;
        };
    };
    std::vector<AVStream*> pictures;
    if (std::ranges::any_of(container.Streams(), isRead(AVMEDIA_TYPE_AUDIO)))
        std::ranges::copy_if(container.Streams(), std::back_inserter(pictures), isRead(AVMEDIA_TYPE_VIDEO));
    for (AVStream* stream : pictures)
        stream->discard = AVDISCARD_ALL;
    const bool isWhole = ReadUntil(container, to, subtitles, nullptr, mayGoOn);
    for (AVStream* stream : pictures)
        stream->discard = AVDISCARD_DEFAULT;
    return isWhole;
}

// A film of many bytes is looked through for a shorter time.
Time StartOfLook(const Container& container, Time keyFrame, Time lookBack)
{
    constexpr int64_t mostBits = 128 << 20;
    Time from = std::max<Time>(keyFrame - lookBack, 0);
    if (lookBack <= EarlierSubtitles::usualLookBack && container.IsFile("mpegts") && container.BitRate() > 0)
        from = std::max(from, keyFrame + disorder - av_rescale(mostBits, second, container.BitRate()));
    return from;
}

} // namespace

bool IsFontFile(const QByteArray& name, const QByteArray& mediaType)
{
    const QByteArray ending = name.right(4).toLower(), type = mediaType.toLower();
    return type.contains("font") || type.contains("opentype") || ending == ".ttf" || ending == ".otf"
        || ending == ".ttc";
}

std::vector<AttachedFont> FontsAmong(std::span<AVStream* const> streams)
{
    std::vector<AttachedFont> fonts;
    for (const AVStream* stream : streams) {
        const AVCodecParameters& track = *stream->codecpar;
        const QByteArray name = Tag(*stream, "filename");
        if (track.codec_type == AVMEDIA_TYPE_ATTACHMENT && track.extradata_size > 0
            && IsFontFile(name, Tag(*stream, "mimetype")))
            fonts.push_back({ name, { (const char*)track.extradata, track.extradata_size } });
    }
    return fonts;
}

QByteArray TextOfTimedText(QByteArrayView sample)
{
    if (sample.size() < 2)
        return {};
    const qsizetype length = std::min<qsizetype>(qFromBigEndian<uint16_t>(sample.data()), sample.size() - 2);
    const QByteArrayView bytes = sample.sliced(2, length);
    const bool isWide = bytes.startsWith("\xFE\xFF");
    if (!isWide && !IsMostlyUtf8(bytes)) // old QuickTime films: who shows it finds out the code page
        return bytes.toByteArray();
    const QString text = QStringDecoder(isWide ? QStringDecoder::Utf16 : QStringDecoder::Utf8)(bytes);
    const QList<uint> characters = text.toUcs4();
    std::vector<uint8_t> flags = ReadStyleBoxes(sample.sliced(2 + length), size_t(characters.size()));
    flags.push_back(0);

    QString tagged;
    uint8_t open = 0;
    for (qsizetype i = 0; i <= characters.size(); i++) {
        const uint8_t wanted = flags[size_t(i)];
        for (int bit = 0; bit < 3; bit++) {
            if ((open ^ wanted) >> bit & 1)
                tagged += QString(wanted >> bit & 1 ? "<%1>" : "</%1>").arg("biu"[bit]);
        }
        open = wanted;
        if (i < characters.size())
            tagged += QStringView(QChar::fromUcs4(characters[i]));
    }
    return tagged.toUtf8();
}

void MakePlainText(const AVStream& stream, AVPacket& packet)
{
    if (stream.codecpar->codec_id != AV_CODEC_ID_MOV_TEXT)
        return;
    const QByteArray text = TextOfTimedText({ packet.data, packet.size });
    av_shrink_packet(&packet, 0);
    if (av_grow_packet(&packet, int(text.size())) == 0)
        std::ranges::copy(text, packet.data);
}

EarlierSubtitles::EarlierSubtitles() = default;
EarlierSubtitles& EarlierSubtitles::operator=(EarlierSubtitles&&) noexcept = default;
EarlierSubtitles::~EarlierSubtitles() = default;

bool EarlierSubtitles::AreFarToSeek(const Container& container, bool areMoreWanted)
{
    const bool isUnlisted = areMoreWanted && !container.IsFile("matroska") && !container.IsInPieces();
    return (isUnlisted || container.IsFile("mpegts")) && std::ranges::any_of(container.Streams(), IsShown);
}

std::optional<std::vector<PacketPtr>> EarlierSubtitles::Before(
    Container& container, Time keyFrame, const std::function<bool()>& mayGoOn, Time lookBack)
{
    static const std::vector<LongSubtitle> noLengths; // then none is known to be over
    const bool isWanted = lookBack > usualLookBack;
    const bool isFar = AreFarToSeek(container, isWanted);
    const bool isNear = container.IsFile("matroska") && std::ranges::any_of(container.Streams(), IsShown);
    if (keyFrame <= 0 || (!isFar && !isNear)) {
        from = keyFrame;
        readFor = 0; // what is kept for another place no longer says from where
        return std::vector<PacketPtr>();
    }

    const bool isNew = std::exchange(readFor, keyFrame) != keyFrame || lookedBack != lookBack;
    if (isNew || isUnderWay) {
        if (isNew) {
            packets.clear();
            from = StartOfLook(container, keyFrame, lookBack);
            lookedBack = lookBack;
        }
        const Time to = keyFrame + disorder;
        if (isFar && !scout)
            scout = container.Twin();
        if (isFar && scout && isNew)
            scout->Follow(container);
        if (container.ListsSubtitles() && !lasting)
            lasting = readLongOnes ? readLongOnes(0) : std::vector<LongSubtitle>();
        bool givesWay = false;
        const auto asks = [&] { return !(givesWay = !mayGoOn()); };
        const bool isWhole = isFar ? scout && ReadAll(*scout, from, to, packets, !isNew, asks)
            : container.ListsSubtitles()
            ? ReadListed(container, from, keyFrame, isWanted ? noLengths : *lasting, packets)
            : ReadAll(container, from, to, packets);
        isUnderWay = givesWay;
        if (givesWay)
            return {};
        if (!isWhole) { // it may have been interrupted
            readFor = 0;
            lasting.reset();
        }
        if (!isFar)
            container.Seek(keyFrame);
    }
    std::vector<PacketPtr> copies;
    for (const PacketPtr& packet : packets) {
        if (PacketPtr copy(av_packet_clone(packet.get())); copy)
            copies.push_back(std::move(copy));
    }
    return copies;
}
