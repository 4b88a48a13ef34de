#include "demux/asf/AsfParser.h"

#include "demux/SearchingParser.h"
#include "demux/asf/AsfHeader.h"
#include "demux/asf/AsfPacket.h"
#include "demux/mpeg/FrameAssembler.h"
#include "platform/filters/TimeLine.h"
#include "tags/Asf.h"

namespace {

constexpr Guid dataObject = "{75B22636-668E-11CF-A6D9-00AA0062CE6C}"_guid;
constexpr Guid timingExtension = "{FD3CC02A-06DB-4CFA-801C-7212D38745E4}"_guid;

constexpr int objectHeadSize = 24;
constexpr int64_t largestHeader = 64 << 20, largestObject = 64 << 20, longestHead = 5'000'000, longestTail = 4 << 20;

struct TObjectHead {
    Guid Id;
    int64_t End = 0; // in the file; 0: its size can't be
};

TObjectHead ReadObjectHead(TByteReader& stream)
{
    const int64_t start = stream.Tell();
    TByteReader head = stream.Part(objectHeadSize);
    const Guid id = Asf::ReadGuid(head);
    const uint64_t size = head.ReadLE(8);
    return { id, size >= objectHeadSize && size < uint64_t(1) << 60 ? start + int64_t(size) : 0 };
}

// The chunks were written down the columns of a table, and are read along its rows.
QByteArray Unspread(const QByteArray& object, TAsfStream::TSpread spread)
{
    const qsizetype block = qsizetype(spread.Span) * spread.Chunks * spread.ChunkLength;
    if (spread.Span <= 1 || spread.Chunks <= 1 || block == 0)
        return object;
    QByteArray plain;
    for (qsizetype start = 0; start + block <= object.size(); start += block) {
        for (int chunk = 0; chunk < spread.Chunks; chunk++) {
            for (int row = 0; row < spread.Span; row++)
                plain += QByteArrayView(object).sliced(
                    start + qsizetype(row * spread.Chunks + chunk) * spread.ChunkLength, spread.ChunkLength);
        }
    }
    return plain.append(object.size() - plain.size(), '\0');
}

// The others may have B frames, and their times are then those of decoding.
bool ShowsInOrder(uint32_t codec)
{
    constexpr uint32_t codecs[] = { FourCC("WMV1"), FourCC("WMV2"), FourCC("MPG4"), FourCC("MP42"), FourCC("MP43"),
        FourCC("MSS1"), FourCC("MSS2"), FourCC("MJPG") };
    return std::ranges::count(codecs, codec) > 0;
}

class TAsfParser : public TSearchingParser {
public:
    explicit TAsfParser(TDemuxContext& context)
        : TSearchingParser(context)
    {
    }

    bool Open() override
    {
        if (!ReadHeader() || !FindData())
            return false;
        ReadHead();
        DescribeTracks();
        if (!isBroadcast)
            FindLength();
        for (const TDemuxChapter& marker : header.Markers)
            context.Chapters.push_back({ std::max<Time>(marker.Start - origin, 0), marker.Name });
        RestartAt(dataStart);
        return true;
    }

private:
    struct TTrack {
        TAsfStream About;
        std::optional<TElementaryStream> Recorded;
        std::optional<TDemuxPacket> Begun;
        uint32_t BegunObject = 0, BegunSize = 0;
        std::vector<Time> FirstTimes; // of the file

        // A recorded broadcast lists all its bit rates, and holds one of them.
        std::pair<bool, uint32_t> Rank() const { return { !FirstTimes.empty(), About.BitRate }; }
    };

    // ---- opening

    bool ReadHeader()
    {
        const TObjectHead object = ReadObjectHead(stream);
        stream.Skip(6); // the number of its objects, which their sizes say too
        if (object.End > largestHeader)
            throw EHandOver("its header is too large");
        header = ReadAsfHeader(stream.ReadBlock(object.End - stream.Tell()));
        for (auto& [number, about] : header.Streams) {
            TTrack& track = tracks[number];
            track.About = std::move(about);
            if (track.About.IsRecorded)
                track.Recorded.emplace(
                    track.About.Video ? std::vector { mpeg2VideoCodec } : std::vector { mpegAudioCodec, ac3Codec });
        }
        return !stream.HasRunOut() && header.PacketSize > 0 && !tracks.empty();
    }

    bool FindData()
    {
        const TObjectHead object = ReadObjectHead(stream);
        stream.Skip(26); // identifier of the file, number of packets
        dataStart = stream.Tell();
        dataEnd = object.End > dataStart && header.PlayDuration ? object.End : INT64_MAX;
        return object.Id == dataObject && !stream.HasRunOut();
    }

    // Until every track has shown when it begins, and at what rate its pictures come.
    void ReadHead()
    {
        constexpr size_t enoughTimes = 8;
        const auto isKnown = [](const auto& each) {
            const TTrack& track = each.second;
            return track.Recorded ? track.Recorded->Described() && !track.FirstTimes.empty()
                                  : track.FirstTimes.size() >= (track.About.Video ? enoughTimes : 1);
        };
        RestartAt(dataStart);
        for (bool goesOn = true; goesOn && stream.Tell() < dataStart + longestHead;) {
            TFrames frames;
            goesOn = ReadDataPacket(frames, true);
            for (const TDemuxPacket& frame : frames) {
                auto& times = tracks.at(frame.Track).FirstTimes;
                if (const auto time = frame.Start ? frame.Start : frame.DecodeTime; time && times.size() < enoughTimes)
                    times.push_back(*time);
            }
            goesOn &= !std::ranges::all_of(tracks, isKnown);
        }
        std::optional<Time> first;
        for (const auto& [number, track] : tracks) {
            if (!track.FirstTimes.empty())
                first = std::min(first.value_or(INT64_MAX), track.FirstTimes.front());
        }
        if (!first)
            throw EHandOver("no frames at its beginning");
        origin = *first;
    }

    void DescribeTracks()
    {
        for (auto& [number, track] : tracks) {
            TAsfStream& about = track.About;
            if (track.Recorded) {
                const TFrameAssembler* described = track.Recorded->Described();
                if (!described)
                    throw EHandOver(QString("stream %1: no frames of a known codec").arg(number));
                about.Video = described->Video;
                about.Audio = described->Audio;
            }
            if (const auto& times = track.FirstTimes; about.Video && !about.Video->FrameDuration && times.size() > 1)
                about.Video->FrameDuration = std::max<Time>(times.back() - times.front(), 0) / Time(times.size() - 1);
            if (about.Video)
                context.VideoTracks[number] = *about.Video;
            else
                context.AudioTracks[number] = *about.Audio;
            int& chosen = (about.Video ? context.VideoQueue : context.AudioQueue).StreamId;
            if (!tracks.contains(chosen) || track.Rank() > tracks.at(chosen).Rank())
                chosen = number;
        }
    }

    // The header's holds for a whole file that begins at 0, unless pictures come later. Else the last packets tell.
    void FindLength()
    {
        if (dataEnd <= stream.Size() && origin <= 2 * header.Preroll + second && header.PlayDuration > origin) {
            const bool isTailNear = context.Source().Supply() != TSupply::Arriving;
            const Time ofPictures =
                context.Video() && isTailNear ? EndsOfTail(TByteReader::bufferSize)[MainTrack()] : 0;
            context.Duration = std::max(header.PlayDuration - origin, ofPictures);
        }
        for (int64_t tail = 256 << 10; !context.Duration; tail *= 4) {
            if (tail > longestTail)
                throw EHandOver("its length is not known");
            for (const auto& [track, end] : EndsOfTail(tail))
                context.Duration = std::max(context.Duration, end);
        }
    }

    // Each track's end. A frame that doesn't say how long it is lasts as long as the one before it.
    std::map<int, Time> EndsOfTail(int64_t size)
    {
        RestartAt(std::min(dataEnd, stream.Size()) - size);
        TFrames frames;
        while (ReadDataPacket(frames, true)) { }
        std::map<int, Time> lastTimes, ends;
        for (const TDemuxPacket& frame : frames) {
            const Time time = frame.Start.value_or(frame.DecodeTime.value_or(0));
            Time& last = lastTimes.try_emplace(frame.Track, time).first->second;
            const Time length = frame.Duration ? frame.Duration : std::clamp<Time>(time - last, 0, second);
            ends[frame.Track] = std::max(ends[frame.Track], time + length);
            last = time;
        }
        return ends;
    }

    // ---- frames

    void RestartAt(int64_t position) override
    {
        StandAt(position);
        for (auto& [number, track] : tracks) {
            track.Begun.reset();
            if (track.Recorded)
                track.Recorded->Restart();
        }
    }

    // The first packet that begins there or later.
    void StandAt(int64_t position)
    {
        const int64_t packets = (std::max(position, dataStart) - dataStart + header.PacketSize - 1) / header.PacketSize;
        stream.SeekTo(dataStart + packets * header.PacketSize);
    }

    // A station that was opened again may count from another time.
    bool ReadFrames(TFrames& frames) override
    {
        const bool hasMore = ReadDataPacket(frames, false);
        for (TDemuxPacket& frame : frames) {
            if (auto& time = frame.Start ? frame.Start : frame.DecodeTime; isBroadcast && time)
                *time += timeLine.ShiftOf(frame.Track, *time, frame.Duration);
        }
        return hasMore;
    }

    bool ReadDataPacket(TFrames& frames, bool ofAllTracks)
    {
        if (stream.Left() < header.PacketSize)
            stream.LookForMore();
        const int64_t position = stream.Tell();
        const QByteArrayView packet = position < dataEnd ? stream.View(header.PacketSize) : QByteArrayView();
        const auto forTrack = [&](int number, auto step) {
            const auto track = tracks.find(number);
            const bool isChosen = number == context.VideoQueue.StreamId || number == context.AudioQueue.StreamId;
            const size_t before = frames.size();
            if (track != tracks.end() && (isChosen || ofAllTracks))
                step(track->second);
            for (TDemuxPacket& frame : std::span(frames).subspan(before))
                frame.Track = number;
        };
        for (const TAsfPayload& payload : ReadAsfPacket(packet, header.PacketSize))
            forTrack(payload.Stream, [&](TTrack& track) { Assemble(track, payload, position, frames); });
        if (!packet.isEmpty())
            return true;
        for (const auto& each : tracks) {
            forTrack(each.first, [&](TTrack& track) {
                EndObject(track, frames);
                if (track.Recorded)
                    track.Recorded->Finish(frames);
            });
        }
        return false;
    }

    void Assemble(TTrack& track, const TAsfPayload& payload, int64_t position, TFrames& frames) const
    {
        if (track.Recorded) {
            const TPacketStart start { position, TimeOf(track, payload), {} };
            return track.Recorded->Add(payload.Offset == 0 ? std::optional(start) : std::nullopt, payload.Data, frames);
        }
        if (payload.Offset == 0 || payload.Object != track.BegunObject)
            EndObject(track, frames);
        if (payload.Offset == 0) {
            const bool isInOrder = !track.About.Video || ShowsInOrder(track.About.Video->CodecId);
            TDemuxPacket& object = track.Begun.emplace();
            (isInOrder ? object.Start : object.DecodeTime) = TimeOf(track, payload);
            object.IsKey = payload.IsKey || !track.About.Video;
            object.Duration = track.About.Video ? track.About.Video->FrameDuration : 0;
            object.Position = position;
            track.BegunObject = payload.Object;
            track.BegunSize = payload.ObjectSize;
        }
        if (!track.Begun || track.Begun->Data.size() > largestObject)
            return;
        track.Begun->Data += payload.Data;
        if (track.BegunSize && track.Begun->Data.size() >= track.BegunSize)
            EndObject(track, frames);
    }

    // A frame that lacks a piece is left out.
    static void EndObject(TTrack& track, TFrames& frames)
    {
        auto object = std::exchange(track.Begun, std::nullopt);
        if (!object || object->Data.isEmpty() || object->Data.size() < track.BegunSize)
            return;
        object->Data = Unspread(object->Data, track.About.Spread);
        frames.push_back(std::move(*object));
    }

    // A recording has the times of the broadcast in an extension, where that had any.
    std::optional<Time> TimeOf(const TTrack& track, const TAsfPayload& payload) const
    {
        TByteReader extensions(payload.Extensions);
        for (const auto& [system, size] : track.About.Extensions) {
            TByteReader data =
                extensions.Part(size == TAsfStream::TExtension::variableSize ? extensions.ReadLE16() : size);
            if (system == timingExtension && data.Skip(8) && data.Left() >= 8) {
                const uint64_t time = data.ReadLE64();
                return time < uint64_t(1) << 60 ? std::optional(Time(time) - origin) : std::nullopt;
            }
        }
        const bool isOfFrame = !track.Recorded || !track.About.Video || payload.IsKey;
        return payload.At && isOfFrame ? std::optional(*payload.At - origin) : std::nullopt;
    }

    // ---- seeking

    std::optional<TLandmark> FindLandmark(int number, int64_t from, int64_t to) override
    {
        for (StandAt(from); stream.Tell() < std::min(to, dataEnd) && !stream.AtEnd();) {
            const int64_t position = stream.Tell();
            for (const TAsfPayload& payload : ReadAsfPacket(stream.View(header.PacketSize), header.PacketSize)) {
                if (const auto time = payload.Stream == number ? TimeOf(tracks.at(number), payload) : std::nullopt)
                    return TLandmark { position, *time };
            }
        }
        return {};
    }

    // A little earlier, for the sound. An index that leads too far is wrong.
    std::optional<int64_t> PlaceByIndex(Time time) override
    {
        const auto place = context.Video() ? ReadSimpleIndex(time) : std::nullopt;
        if (!place)
            return {};
        const int64_t from = std::max(*place - TByteReader::bufferSize / 2, dataStart);
        const auto found = FindLandmark(MainTrack(), from, dataEnd);
        return found && found->At <= time ? std::optional(from) : std::nullopt;
    }

    // Section 6.1: the packet of the last key frame, at even steps of time.
    std::optional<int64_t> ReadSimpleIndex(Time time)
    {
        constexpr int mostObjects = 6, entrySize = 6;
        int64_t next = dataEnd;
        for (int i = 0; i < mostObjects && next > 0 && stream.SeekTo(next); i++) {
            const TObjectHead object = ReadObjectHead(stream);
            next = object.End;
            if (object.Id != Asf::SimpleIndex)
                continue;
            stream.Skip(16); // identifier of the file
            const uint64_t step = stream.ReadLE64();
            stream.Skip(4); // packets of the largest key frame
            const uint64_t count = stream.ReadLE32();
            if (!step || !count)
                continue;
            stream.Skip(int64_t(std::min(uint64_t(time + origin) / step, count - 1)) * entrySize);
            const int64_t packet = stream.ReadLE32();
            if (packet > 0)
                return dataStart + packet * header.PacketSize;
        }
        return {};
    }

    TByteReader& stream = context.Stream;
    const bool isBroadcast = stream.Size() < 0;
    TAsfHeader header;
    std::map<int, TTrack> tracks;
    int64_t dataEnd = 0;
    Time origin = 0; // what the file says at time 0
    TimeLine timeLine { false };
};

} // namespace

std::unique_ptr<TDemuxParser> ProbeAsfParser(TDemuxContext& context)
{
    constexpr uint32_t mostObjects = 256;
    const bool isAsf = ReadObjectHead(context.Stream).Id == Asf::Header && context.Stream.ReadLE32() <= mostObjects;
    return isAsf ? std::make_unique<TAsfParser>(context) : nullptr;
}
