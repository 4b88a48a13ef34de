// https://datatracker.ietf.org/doc/html/draft-heftagaub-rmff-00
#include "demux/real/RealMediaHeaders.h"

#include "demux/real/RealAudioHeader.h"

#include <cmath>

namespace {

constexpr int chunkHeaderSize = 10;
// Limits the memory that a size from the file can claim. A description that needs more runs out
// while it is read and is handed over.
constexpr int64_t largestDescription = 1 << 20;
// Holds for the streams of a file as well as for the entries of a rate map.
constexpr size_t mostStreams = 256;

struct TMediaProperties {
    int Stream = 0;
    uint32_t BitRate = 0;
    QByteArrayView MimeType, Specific;
};

void ReadProperties(TByteReader& chunk, TRmHeaders& headers)
{
    chunk.Skip(20); // bit rates, sizes and number of packets
    headers.Duration = chunk.ReadBE32() * millisecond;
    chunk.Skip(4); // preroll
    headers.IndexPosition = chunk.ReadBE32();
}

// MimeType and Specific are views into the chunk's bytes, which must outlive the result. The
// caller checks afterwards whether the chunk ran out.
TMediaProperties ReadMediaProperties(TByteReader& chunk)
{
    TMediaProperties media;
    media.Stream = chunk.ReadBE16();
    chunk.Skip(4); // highest bit rate
    media.BitRate = chunk.ReadBE32();
    chunk.Skip(20);               // sizes of packets, start, preroll, duration
    chunk.Skip(chunk.ReadByte()); // name
    media.MimeType = chunk.View(chunk.ReadByte());
    media.Specific = chunk.View(chunk.ReadBE32());
    return media;
}

std::optional<TDemuxVideoTrack> PictureTrackOf(QByteArrayView specific)
{
    TByteReader fields(specific);
    fields.Skip(4); // size
    const uint32_t signature = fields.ReadLE32(), codec = fields.ReadLE32();
    const int width = fields.ReadBE16(), height = fields.ReadBE16();
    const int plainRate = fields.ReadBE16();
    fields.Skip(4);
    // A fixed-point number with 16 bits of fraction: 0x00190000 is 25 frames a second, or 40 ms
    // each. A rate below 1 gives way to the whole number read before, and if that is zero, to 24.
    const double rate = fields.ReadBE32() / 65536.0;
    if (signature != FourCC("VIDO") || fields.HasRunOut())
        return {};
    TDemuxVideoTrack track;
    track.SetFormat(codec, width, height, specific);
    track.FrameDuration = std::llround(second / (rate >= 1 ? rate : plainRate ? plainRate : 24));
    return track;
}

// The streams that are one sound or picture at several rates, and where the packets of each lie.
void ReadRateMap(QByteArrayView specific, TRmHeaders& headers)
{
    TByteReader fields(specific);
    fields.Skip(4); // size
    const uint32_t count = fields.ReadBE32();
    // All the stream numbers come first, then all the positions. With two streams the numbers fill
    // bytes 8 to 11 and the positions begin at 12, so two readers advance side by side.
    TByteReader numbers = fields.Part(2 * int64_t(count));
    for (uint32_t i = 0; i < count && i < mostStreams; i++) {
        const int number = numbers.ReadBE16();
        // A position of zero makes no entry, and the stream is then looked for in the file's first
        // data chunk.
        if (const uint32_t position = fields.ReadBE32())
            headers.DataOfStream[number] = position;
    }
}

void AddStream(const TMediaProperties& media, TDemuxContext& context, TRmHeaders& headers)
{
    const QByteArrayView type = media.MimeType;
    // The number is noted before the type is looked at, because packets of streams without a track
    // must still be recognized as packets. A number that comes twice is refused as well.
    if (!headers.Streams.insert(media.Stream).second || headers.Streams.size() > mostStreams)
        throw EHandOver(QString("stream %1 is one too many").arg(media.Stream));
    // Logical streams get no track. Those for sound or pictures tell where the packets of the
    // single rates lie.
    if (type.contains("logical-")) {
        if (!type.contains("fileinfo") && (type.contains("-audio") || type.contains("-video")))
            ReadRateMap(media.Specific, headers);
        return;
    }
    // A description that can't be read leaves these empty. The stream then falls through to the
    // last branch and the file is handed over, while types other than sound and video are passed
    // over.
    const auto sound = type.startsWith("audio/") ? ReadRealAudioHeader(media.Specific) : std::nullopt;
    const auto pictures = type.startsWith("video/") ? PictureTrackOf(media.Specific) : std::nullopt;
    if (sound && (type.endsWith("x-pn-realaudio") || type.contains("x-pn-multirate-realaudio"))) {
        context.AudioTracks[media.Stream] =
            RealAudioTrackOf(*sound, media.Specific, media.BitRate / 8, sound->FrameSize);
        if (sound->IsInterleaved())
            headers.Interleaved.insert(media.Stream);
    } else if (type.startsWith("audio/") && type.contains("X-MP3-draft-00")) {
        TDemuxAudioTrack& track = context.AudioTracks[media.Stream];
        track.CodecId = FourCC("aduU");
        // The tag is the lower half of the codec's name. Channels and rate are constants here, not
        // read from the description.
        track.SetFormat({ uint16_t(track.CodecId), 2, 44100, 0, 1, 16, 0 });
    } else if (pictures && (type.endsWith("x-pn-realvideo") || type.contains("x-pn-multirate-realvideo"))) {
        context.VideoTracks[media.Stream] = *pictures;
    } else if (type.startsWith("audio/") || type.startsWith("video/")) {
        throw EHandOver(QString("stream %1: this %2 is not known").arg(media.Stream).arg(QString::fromLatin1(type)));
    }
}

} // namespace

// Goes from chunk to chunk up to the first one with data, so what describes the streams has to
// come before it. Without a data chunk DataPosition stays 0, which the caller must check.
TRmHeaders ReadRmHeaders(TDemuxContext& context)
{
    TByteReader& stream = context.Stream;
    TRmHeaders headers;
    std::map<int, uint32_t> bitRates;
    for (int64_t at = 0; stream.SeekTo(at) && !headers.DataPosition;) {
        const uint32_t id = stream.ReadLE32();
        const int64_t size = stream.ReadBE32();
        stream.Skip(2); // version
        // A chunk smaller than its own header would give a negative length or keep the loop in
        // place. The size of a data chunk isn't used, so any will do.
        if (stream.HasRunOut() || (size < chunkHeaderSize && id != FourCC("DATA")))
            break;
        if (id == FourCC("DATA")) {
            headers.DataPosition = at;
        } else if (id == FourCC("PROP")) {
            ReadProperties(stream, headers);
        } else if (id == FourCC("MDPR")) {
            const QByteArray body = stream.ReadBlock(std::min(size - chunkHeaderSize, largestDescription));
            TByteReader chunk(body);
            const TMediaProperties media = ReadMediaProperties(chunk);
            if (chunk.HasRunOut())
                throw EHandOver(QString("the description of stream %1 is cut off").arg(media.Stream));
            AddStream(media, context, headers);
            bitRates[media.Stream] = media.BitRate;
        }
        // Counted from the chunk's beginning, so it doesn't matter how much of it was read.
        at += size;
    }
    // Streams are visited by ascending number and only a higher rate displaces the choice. Of
    // rates 20,000, 44,000 and 44,000 for streams 0, 1 and 2, stream 1 is taken.
    const auto choose = [&](const auto& tracks, TPacketQueue& queue) {
        for (const auto& [number, track] : tracks) {
            if (queue.StreamId < 0 || bitRates[number] > bitRates[queue.StreamId])
                queue.StreamId = number;
        }
    };
    choose(context.VideoTracks, context.VideoQueue);
    choose(context.AudioTracks, context.AudioQueue);
    return headers;
}

// Index chunks form a chain, each for one stream. It is followed until the wanted stream yields
// entries, or a chunk isn't an index.
std::vector<TRmIndexEntry> RmLoadIndex(TByteReader& stream, int64_t position, int number)
{
    constexpr int entrySize = 14;
    std::vector<TRmIndexEntry> index;
    while (position > 0 && index.empty() && stream.SeekTo(position) && stream.ReadLE32() == FourCC("INDX")) {
        stream.Skip(6); // size, version
        const uint32_t count = stream.ReadBE32();
        const bool isWanted = stream.ReadBE16() == number;
        const int64_t next = stream.ReadBE32();
        for (uint32_t i = 0; isWanted && i < count && stream.Left() >= entrySize && !stream.HasRunOut(); i++) {
            TByteReader fields = stream.Part(entrySize);
            fields.Skip(2); // version
            // Braces evaluate from left to right, so the stamp is read before the position. The
            // rest of the entry is passed over by Part.
            const TRmIndexEntry entry { fields.ReadBE32(), fields.ReadBE32() };
            // Entries that don't ascend in both time and place are dropped, because IndexedBefore
            // searches the list by halves.
            if (index.empty() || (entry.Stamp > index.back().Stamp && entry.Position > index.back().Position))
                index.push_back(entry);
        }
        // Only a place further on is followed, so a chain that points back can't loop forever.
        position = next > position ? next : 0;
    }
    return index;
}
