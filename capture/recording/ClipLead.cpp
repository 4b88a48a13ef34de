/*
 * Reads the film a second time to find the coded pictures and the sound that come before the first
 * picture of a running recording. Open() picks the streams and seeks; Read() then collects
 * pictures undecoded until one matches `next` in time and bytes, while Decode() turns sound
 * packets into blocks. Sound from an added file is read afterwards, when the range it must cover
 * is known. Times are brought from each stream's own units to positions counted from its file's
 * start, so that all can be compared. Where the match isn't found, the result is empty.
 */
#include "capture/recording/ClipLead.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/Container.h"
#include "platform/filters/FileReader.h"
#include "platform/filters/SoundSamples.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

#include <QtEndian>

#include <algorithm>

namespace {

// Gives H.264 its stored form: start codes give way to the lengths of what is behind them, as ISO/IEC 14496-15 has it.
PacketPtr WithLengths(PacketPtr packet)
{
    // The size is given because the code begins with zero bytes, which would end a plain string.
    constexpr QByteArrayView startCode("\0\0\1", 3);
    const QByteArrayView picture(packet->data, packet->size);
    QByteArray units;
    // Each unit reaches to the next start code or the end: 00 00 01 67 42 00 00 01 68 becomes 00
    // 00 00 02 67 42 00 00 00 01 68.
    for (qsizetype at = picture.indexOf(startCode); at >= 0;) {
        const qsizetype start = at + startCode.size();
        at = picture.indexOf(startCode, start);
        QByteArrayView unit = picture.sliced(start, (at < 0 ? picture.size() : at) - start);
        while (unit.endsWith('\0')) // it belongs to the next start code
            unit.chop(1);
        const auto length = qToBigEndian(uint32_t(unit.size()));
        units.append(reinterpret_cast<const char*>(&length), sizeof length).append(unit);
    }
    PacketPtr changed(av_packet_alloc());
    if (!changed || av_new_packet(changed.get(), int(units.size())) < 0)
        return packet;
    std::ranges::copy(units, changed->data);
    // The new packet has only bytes so far; times, duration and flags come from the old one.
    av_packet_copy_props(changed.get(), packet.get());
    return changed;
}

// 256 MiB, for the packets that the main loop reads and the decoded samples together.
constexpr size_t mostBytes = 256 << 20;

// Keeps references to the wishes and the next picture, so both must outlive it.
class TLeadReader {
public:
    TLeadReader(const TLeadWishes& wishes, const TCodedPicture& next)
        : wishes(wishes)
        , next(next)
        , nextTime(TimeOf(*next.Packet))
    {
    }

    TClipLead Read();

private:
    // Some packets state only when they are decoded.
    static Time TimeOf(const AVPacket& packet) { return packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts; }
    bool Open();
    static const AVStream* StreamOf(const Container& file, AVMediaType kind, int number);
    Time InMedia(int64_t time, const AVStream& stream) const;
    TCodedPicture PictureFrom(PacketPtr packet) const;
    bool IsNext(const AVPacket& picture) const;
    void Decode(const AVPacket* packet, TClipLead& lead);
    void ReadAddedSound(Time from, Time end, TClipLead& lead);

    const TLeadWishes& wishes;
    const TCodedPicture& next;
    const Time nextTime;
    std::unique_ptr<Container> container, added; // the film, and the file that was added for its sound
    // Both point into the containers above. `sound` belongs to `added` where there is one,
    // otherwise to the film.
    const AVStream *pictures = nullptr, *sound = nullptr;
    CodecPtr decoder; // of the sound
    size_t bytes = 0; // of all that is held
};

std::unique_ptr<Container> OpenFile(const QString& name)
{
    const auto reader = IsWebAddress(name) ? std::shared_ptr<Filter>(std::make_shared<AddressReader>())
                                           : std::shared_ptr<Filter>(std::make_shared<FileReader>());
    Result result = S_OK;
    // An empty name and a failed opening both give null; where it matters, Open() looks at the
    // name again.
    return name.isEmpty() || Failed(Query<IFileSourceFilter>(reader)->Load(name))
        ? nullptr
        : Container::Open({ reader, dynamic_cast<IAsyncReader*>(OutputsOf(*reader).front()) }, name, result);
}

bool TLeadReader::Open()
{
    container = OpenFile(wishes.FileName);
    pictures = container ? StreamOf(*container, AVMEDIA_TYPE_VIDEO, 0) : nullptr;
    if (!pictures)
        return false;
    added = OpenFile(wishes.SoundFile);
    // If the added file can't be opened, there is no sound at all: the track's number is for that
    // file, and would pick a wrong one in the film.
    if (added || wishes.SoundFile.isEmpty())
        sound = StreamOf(added ? *added : *container, AVMEDIA_TYPE_AUDIO, wishes.SoundTrack);
    // The decoder needs the unit of the packets' times before it opens, to work out those of its
    // frames.
    if (sound)
        decoder =
            OpenDecoder(*sound->codecpar, 1, [this](AVCodecContext& codec) { codec.pkt_timebase = sound->time_base; });
    std::vector<int> streams { pictures->index };
    if (sound && !added)
        streams.push_back(sound->index);
    container->Select(streams);
    return container->Seek(wishes.From).has_value();
}

// Counts only streams of the kind, from 0, without cover pictures: number 1 is the second sound
// track. A negative number finds nothing, so the default SoundTrack of -1 means no sound.
const AVStream* TLeadReader::StreamOf(const Container& file, AVMediaType kind, int number)
{
    for (const AVStream* stream : file.Streams()) {
        const bool isCover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
        if (stream->codecpar->codec_type == kind && !isCover && number-- == 0)
            return stream;
    }
    return nullptr;
}

Time TLeadReader::InMedia(int64_t time, const AVStream& stream) const
{
    const Container& file = added && &stream == sound ? *added : *container;
    // With a time base of 1/90000, 90000 is 1 s; in a file that starts at 0.4 s this gives 0.6 s.
    // A missing time is passed on as it is, since rescaling would make it look like a real one.
    return time == AV_NOPTS_VALUE ? time : av_rescale_q(time, stream.time_base, graphTime) - file.StartTime();
}

// In the form in which the player's own splitter gives it.
TCodedPicture TLeadReader::PictureFrom(PacketPtr packet) const
{
    const AVCodecParameters& track = *pictures->codecpar;
    // A set-up in the stored form begins with the version, 1. None, or one that begins with 0,
    // means start codes, and these must go before IsNext() compares bytes with the player's
    // packet.
    if (next.Type->subtype == SubtypeOf("AVC1") && (track.extradata_size == 0 || track.extradata[0] == 0))
        packet = WithLengths(std::move(packet));
    packet->pts = InMedia(packet->pts, *pictures);
    packet->dts = InMedia(packet->dts, *pictures);
    packet->duration = av_rescale_q(packet->duration, pictures->time_base, graphTime);
    return { std::move(packet), next.Type };
}

// Neither test is enough alone: still scenes can repeat the same bytes, and times are rounded. The
// sizes are compared first, so that std::equal stays within both packets.
bool TLeadReader::IsNext(const AVPacket& picture) const
{
    constexpr Time rounding = 2 * millisecond; // of a file's times
    return std::abs(TimeOf(picture) - nextTime) <= rounding && picture.size == next.Packet->size
        && std::equal(picture.data, picture.data + picture.size, next.Packet->data);
}

// Null: what the decoder still holds.
void TLeadReader::Decode(const AVPacket* packet, TClipLead& lead)
{
    const FramePtr frame(av_frame_alloc());
    avcodec_send_packet(decoder.get(), packet);
    while (avcodec_receive_frame(decoder.get(), frame.get()) >= 0) {
        // Taken from each frame and not from the track, so a change of format on the way is
        // followed.
        const auto format =
            SoundFormatOf(TypeOfSound(frame->ch_layout, frame->sample_rate, AVSampleFormat(frame->format)));
        const Time start = InMedia(frame->best_effort_timestamp, *sound);
        // Without a time, the block couldn't be placed in the clip.
        if (!format || start == AV_NOPTS_VALUE)
            continue;
        std::vector<std::byte> samples(BytesOfSound(*frame, frame->nb_samples));
        CopySound(*frame, 0, frame->nb_samples, samples.data());
        bytes += samples.size();
        TSoundBlock block(*format, samples);
        if (wishes.Effects)
            wishes.Effects(block);
        lead.Sound.emplace_back(std::move(block), start + wishes.SoundDelay);
    }
}

void TLeadReader::ReadAddedSound(Time from, Time end, TClipLead& lead)
{
    added->Select({ sound->index });
    // The start may lie before 0, or be the large negative number that stands for a missing time.
    if (!added->Seek(std::max<Time>(from, 0)))
        return;
    for (PacketPtr packet = added->Read(); packet && added->TimeOf(*packet) < end && bytes < mostBytes;
         packet = added->Read())
        Decode(packet.get(), lead);
    Decode(nullptr, lead);
}

TClipLead TLeadReader::Read()
{
    constexpr Time farBehind = 2 * second; // pictures and sound of one time lie nearer to each other
    if (!Open())
        return {};
    TClipLead lead;
    // In the file's time: with a delay of 0.5 s, what is heard at 12 s lies at 11.5 s.
    const Time soundEnd = std::max(wishes.From, nextTime) - wishes.SoundDelay;
    for (bool isJoined = false, isWhole = false; !isWhole;) {
        PacketPtr packet = container->Read();
        const Time time = packet ? container->TimeOf(*packet) : 0;
        // Ends at the end of the file, well past the goal, or at the limit of bytes. Before the
        // match the pictures would leave a gap, so nothing is returned; after it only some sound
        // is missing, and the lead is still of use.
        if (!packet || time > std::max(soundEnd, nextTime) + farBehind || (bytes += size_t(packet->size)) > mostBytes) {
            if (!isJoined)
                return {};
            break;
        }
        if (packet->stream_index != pictures->index) {
            // Sound may lie behind its pictures in the file, so reading goes on after the match
            // until it has caught up. The packet that reaches the end is still decoded.
            isWhole = isJoined && time >= soundEnd;
            if (decoder)
                Decode(packet.get(), lead);
        } else if (!isJoined) {
            TCodedPicture picture = PictureFrom(std::move(packet));
            isJoined = IsNext(*picture.Packet);
            // Nothing is left to wait for where the film's own sound isn't used.
            isWhole = isJoined && (added || !decoder);
            // The matching picture is `next` itself, which the caller already has.
            if (!isJoined)
                lead.Pictures.push_back(std::move(picture));
        }
    }
    // Begins with the first picture found, which may lie before wishes.From. The film's own sound
    // was decoded in the loop, and only the decoder's rest is fetched.
    if (decoder && added)
        ReadAddedSound(lead.Pictures.empty() ? nextTime : TimeOf(*lead.Pictures.front().Packet), soundEnd, lead);
    else if (decoder)
        Decode(nullptr, lead);
    return lead;
}

} // namespace

TClipLead ReadClipLead(const TLeadWishes& wishes, const TCodedPicture& next)
{
    return TLeadReader(wishes, next).Read();
}
