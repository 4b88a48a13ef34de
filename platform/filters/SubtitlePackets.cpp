#include "platform/filters/SubtitlePackets.h"

#include "platform/filters/Container.h"

#include <QStringDecoder>
#include <QtEndian>

namespace {

constexpr Time lookBack = 10 * second;
constexpr int mostPackets = 100'000; // should the times be damaged

QByteArray Tag(const AVStream& stream, const char* key)
{
    const auto* entry = av_dict_get(stream.metadata, key, nullptr, 0);
    return entry ? entry->value : "";
}

bool IsFont(const AVStream& stream)
{
    const QByteArray name = Tag(stream, "filename").toLower(), type = Tag(stream, "mimetype").toLower();
    return type.contains("font") || type.contains("opentype") || name.endsWith(".ttf") || name.endsWith(".otf")
        || name.endsWith(".ttc");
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

} // namespace

std::vector<AttachedFont> FontsAmong(std::span<AVStream* const> streams)
{
    std::vector<AttachedFont> fonts;
    for (const AVStream* stream : streams) {
        const AVCodecParameters& track = *stream->codecpar;
        if (track.codec_type == AVMEDIA_TYPE_ATTACHMENT && track.extradata_size > 0 && IsFont(*stream))
            fonts.push_back({ Tag(*stream, "filename"), { (const char*)track.extradata, track.extradata_size } });
    }
    return fonts;
}

QByteArray TextOfTimedText(QByteArrayView sample)
{
    if (sample.size() < 2)
        return {};
    const qsizetype length = std::min<qsizetype>(qFromBigEndian<uint16_t>(sample.data()), sample.size() - 2);
    const QByteArrayView bytes = sample.sliced(2, length);
    const QString text =
        QStringDecoder(bytes.startsWith("\xFE\xFF") ? QStringDecoder::Utf16 : QStringDecoder::Utf8)(bytes);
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

std::vector<PacketPtr> EarlierSubtitles::Before(Container& container, Time keyFrame)
{
    const auto streams = container.Streams();
    const auto isSubtitle = [](const AVStream* stream) {
        constexpr AVCodecID shown[] = { AV_CODEC_ID_SUBRIP, AV_CODEC_ID_TEXT, AV_CODEC_ID_ASS,
            AV_CODEC_ID_DVD_SUBTITLE };
        return stream->discard != AVDISCARD_ALL && std::ranges::count(shown, stream->codecpar->codec_id) > 0;
    };
    if (keyFrame <= 0 || !container.IsMatroskaFile() || std::ranges::none_of(streams, isSubtitle))
        return {};

    if (std::exchange(readFor, keyFrame) != keyFrame) {
        packets.clear();
        const bool isThere = container.Seek(std::max<Time>(keyFrame - lookBack, 0)).has_value();
        for (int count = 0; isThere && count < mostPackets; count++) {
            PacketPtr packet = container.Read();
            if (!packet)
                readFor = 0;                                                  // it may have been interrupted
            if (!packet || container.TimeOf(*packet) > keyFrame + second / 2) // files aren't strictly in order
                break;
            if (isSubtitle(streams[size_t(packet->stream_index)]))
                packets.push_back(std::move(packet));
        }
        container.Seek(keyFrame);
    }
    std::vector<PacketPtr> copies;
    for (const PacketPtr& packet : packets) {
        if (PacketPtr copy(av_packet_clone(packet.get())); copy)
            copies.push_back(std::move(copy));
    }
    return copies;
}
