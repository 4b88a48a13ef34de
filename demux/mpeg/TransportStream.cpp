// Transport streams: broadcasts, camcorders and the pieces of streamed films. ISO/IEC 13818-1 section 2.4

#include "demux/mpeg/MpegParser.h"
#include "demux/mpeg/ProgramTables.h"
#include "filterbase/formats/ContainerFormat.h"

namespace {

using enum TListedStream::TContent;

constexpr char syncByte = 0x47;
constexpr int packetSize = 188; // a time may stand before each, or 16 bytes that correct errors behind it
// PIDs below 0x10 are kept for tables, and 0x1FFF marks packets that merely fill the stream, so
// neither can be a track.
constexpr int firstFreePid = 0x10, nullPid = 0x1FFF;
constexpr int64_t longestTableSearch = 4'000'000;

// So many packets follow each other, or all that are there.
bool HasPackets(QByteArrayView bytes, int spacing, int count)
{
    // Running out of bytes counts as success, so callers must see to it that there are enough of
    // them.
    for (qsizetype at = 0; count > 0 && at < bytes.size(); count--, at += spacing) {
        if (bytes[at] != syncByte)
            return false;
    }
    return true;
}

// 188, 204 or 192, of packets that begin with the first byte; else 0.
int DetectTsPacketSize(QByteArrayView bytes)
{
    for (const int spacing : { 188, 204, 192 }) {
        // The test of the size makes sure that at least five sync bytes are compared. With a
        // spacing of 188 that takes more than 752 bytes.
        if (bytes.size() > 4 * spacing && HasPackets(bytes, spacing, 32))
            return spacing;
    }
    return 0;
}

struct TTransportPacket {
    int Pid = 0;
    bool BeginsUnit = false;
    bool IsScrambled = false;
    int Counter = 0;
    QByteArrayView Payload;
};

// The bytes 47 41 00 30 give PID 0x100, the beginning of a unit, an adaptation field and a
// payload. If the next byte is 7, the payload starts at 5 + 7 = 12 and has 176 bytes.
TTransportPacket ReadTransportPacket(QByteArrayView bytes)
{
    const uint32_t header = PeekBE32(bytes);
    const bool isDamaged = header & 0x800000, hasAdaptation = header & 0x20, hasPayload = header & 0x10;
    TTransportPacket packet;
    packet.Pid = header >> 8 & 0x1FFF;
    // The flags of a damaged packet aren't believed, so it can neither begin a unit nor pass for
    // an encrypted one.
    packet.BeginsUnit = header & 0x400000 && !isDamaged;
    packet.IsScrambled = header & 0x80 && !isDamaged;
    packet.Counter = header & 0xF;
    const int start = hasAdaptation ? 5 + (PeekBE16(bytes, 3) & 0xFF) : 4;
    // An adaptation field that reaches the end of the packet leaves the payload empty, and
    // NextPiece and ReadTables pass over such packets.
    if (hasPayload && start < bytes.size())
        packet.Payload = bytes.sliced(start);
    return packet;
}

// Each stream counts its packets. Bytes that only happen to be 0x47 don't.
bool CountsOn(QByteArrayView bytes, int spacing)
{
    std::map<int, int> counters;
    int balance = 0;
    for (qsizetype at = 0; at < 32 * spacing && at + packetSize <= bytes.size(); at += spacing) {
        const TTransportPacket packet = ReadTransportPacket(bytes.sliced(at, packetSize));
        if (packet.Pid < firstFreePid || packet.Pid == nullPid)
            continue;
        const auto [last, isNew] = counters.try_emplace(packet.Pid);
        // The first packet of a PID and each that counts on from the last, with 0 behind 15, add
        // one; others take one away. Repeated packets and those without a payload keep their
        // counter, so a few misses must be let pass.
        balance += isNew || packet.Counter == (last->second + 1) % 16 ? 1 : -1;
        last->second = packet.Counter;
    }
    return balance >= 0;
}

// Open finds the spacing of the packets, reads the tables and then looks for tracks; each step
// needs what the one before has found. NextPiece goes from packet to packet and gives the payload
// of one as a piece, with a header where a PES packet begins. Packets of several streams
// alternate, so what must outlast one packet is kept for each PID in pids.
class TTransportStreamParser : public TMpegParser {
public:
    explicit TTransportStreamParser(TDemuxContext& context)
        : TMpegParser(context)
    {
    }

    bool Open() override
    {
        if (!FindPacketSize())
            return false;
        ReadTables();
        if (!FindTracks())
            return false;
        ChooseFirstListed();
        return true;
    }

private:
    struct TPid {
        // Set once the PES header is whole. Until then payloads are dropped, as they are after a
        // jump into the middle of a PES packet.
        bool IsInPacket = false;
        QByteArray Head;                  // of a packet whose header isn't whole yet
        int64_t Position = 0;             // of that packet
        int64_t Left = 0;                 // of its payload
        int StreamId = 0;                 // of its first packet
        std::optional<uint8_t> SubStream; // it has the form of a DVD's
    };

    bool FindPacketSize()
    {
        const QByteArrayView start = stream.Peek(TByteReader::bufferSize);
        for (qsizetype at = start.indexOf(syncByte); at >= 0; at = start.indexOf(syncByte, at + 1)) {
            spacing = DetectTsPacketSize(start.sliced(at));
            dataStart = at;
            if (spacing && CountsOn(start.sliced(at), spacing))
                return true;
        }
        return false;
    }

    void ReadTables()
    {
        MoveTo(dataStart);
        // The tables may be missing, so the search ends 4,000,000 bytes behind the first packet,
        // and opening goes on with what was found.
        while (!tables.IsComplete() && FindPacket(dataStart + longestTableSearch)) {
            const TTransportPacket packet = TakePacket();
            if (!packet.Payload.isEmpty())
                tables.Add(packet.Pid, packet.BeginsUnit, packet.Payload);
        }
        for (const TListedStream& listed : tables.Streams()) {
            if (listed.Content == Subtitles)
                throw EHandOver("subtitles");
            if (listed.Content == Unknown)
                throw EHandOver(
                    QString("stream 0x%1: type 0x%2 is not known").arg(listed.Pid, 0, 16).arg(listed.Type, 0, 16));
        }
    }

    void ChooseFirstListed()
    {
        const auto choose = [&](const auto& among, TPacketQueue& queue) {
            // The first in the order of the tables wins, not the first whose packets came. Where
            // no listed stream of the main track's programme is a track, the queue keeps the
            // stream it had.
            const auto first = std::ranges::find_if(tables.Streams(), [&](const TListedStream& listed) {
                return among.contains(listed.Pid) && listed.Programme == ProgrammeOf(MainTrack());
            });
            if (first != tables.Streams().end())
                queue.StreamId = first->Pid;
        };
        choose(context.VideoTracks, context.VideoQueue);
        choose(context.AudioTracks, context.AudioQueue);
    }

    bool FindPacket(int64_t limit)
    {
        while (stream.Tell() < limit) {
            const QByteArrayView ahead = stream.Peek(4 * spacing);
            // No payload fits behind a header of four bytes, so such a remainder is skipped as the
            // end of the stream.
            if (ahead.size() <= 4) {
                stream.Skip(ahead.size());
                return false;
            }
            // In step, one sync byte is enough. Once it is missing, up to four in a row are asked
            // for, as a single 0x47 may be mere payload.
            isInStep = isInStep ? ahead[0] == syncByte : HasPackets(ahead, spacing, 4) && !HasPacketsInPlace(ahead);
            if (isInStep)
                return true;
            const qsizetype next = ahead.indexOf(syncByte, 1);
            stream.Skip(next < 0 ? ahead.size() : next);
        }
        return false;
    }

    // A PID, or the time before a packet, may hold 0x47 again and again. Packets that lie where those of the file's
    // beginning would lead go first.
    bool HasPacketsInPlace(QByteArrayView ahead) const
    {
        // The distance to the next place that is a multiple of the spacing from dataStart. With
        // 188 and 1000 bytes behind dataStart, 1000 % 188 is 60, so it is 128. At such a place it
        // is 0, and there is nothing to prefer.
        const int64_t toPlace = (spacing - (stream.Tell() - dataStart) % spacing) % spacing;
        return toPlace > 0 && toPlace < ahead.size() && HasPackets(ahead.sliced(toPlace), spacing, 4);
    }

    TTransportPacket TakePacket()
    {
        // The whole spacing is consumed, but just 188 bytes are read as the packet. With 192 the
        // rest is the time of the next packet, as dataStart lies on a sync byte; with 204 it is
        // the error correction.
        const QByteArrayView bytes = stream.View(spacing);
        return ReadTransportPacket(bytes.first(std::min<qsizetype>(bytes.size(), packetSize)));
    }

    std::optional<TPiece> NextPiece(int64_t limit) override
    {
        while (FindPacket(limit)) {
            const int64_t position = stream.Tell();
            const TTransportPacket packet = TakePacket();
            if (packet.Payload.isEmpty() || !MayBeTrack(packet))
                continue;
            TPid& pid = pids[packet.Pid];
            if (packet.BeginsUnit) {
                pid.IsInPacket = false;
                pid.Position = position;
                pid.Head.clear();
            }
            TPiece piece { packet.Pid, pid.Position, {}, packet.Payload };
            if (packet.BeginsUnit || !pid.Head.isEmpty())
                ReadPesHeader(pid, piece);
            // Reached when the header isn't whole yet, when there was no start code, or when the
            // beginning of the PES packet was not seen.
            if (!pid.IsInPacket)
                continue;
            // What lies behind the stated length of the PES packet is cut off. Left is lowered
            // before the second header is taken off, because that length includes it.
            piece.Data.truncate(std::min<int64_t>(piece.Data.size(), pid.Left));
            pid.Left -= piece.Data.size();
            if (piece.Header && pid.StreamId == Pes::syncLayerStream)
                ReadSecondHeader(piece);
            return piece;
        }
        return {};
    }

    bool MayBeTrack(const TTransportPacket& packet) const
    {
        // After opening, just the two chosen streams are read, so their PIDs must be in the queues
        // by then.
        if (!IsOpening())
            return packet.Pid == context.VideoQueue.StreamId || packet.Pid == context.AudioQueue.StreamId;
        const TListedStream* listed = tables.Find(packet.Pid);
        if (listed && listed->Content != Data && packet.IsScrambled)
            throw EHandOver("encryption");
        // Without an entry in the tables, a PID is given a try. One that carries sections fails in
        // ReadPesHeader, as they have no start code.
        return listed ? listed->Content != Data : packet.Pid >= firstFreePid && packet.Pid != nullPid;
    }

    void ReadPesHeader(TPid& pid, TPiece& piece)
    {
        constexpr int longestHeader = Pes::prefixSize + 3 + 255;
        // Bytes kept from earlier packets come first. The joined ones live in a member because
        // piece.Data will point into them after this method has returned.
        head = std::exchange(pid.Head, {}).append(piece.Data);
        if (head.size() >= 4 && PeekBE32(head) >> 8 != 1)
            return;
        piece.Header = Pes::ReadHeader(QByteArrayView(head).sliced(std::min<qsizetype>(Pes::prefixSize, head.size())));
        if (!piece.Header) {
            // An unfinished header waits for the next packet of its PID, but not beyond the
            // longest possible size, or damaged data would pile up.
            pid.Head = head.size() < longestHeader ? head : QByteArray();
            return;
        }
        // The length counts the header behind the prefix too. A length of 1000 with a header of 13
        // bytes leaves 987 of payload.
        const int length = PeekBE16(head, 4);
        const int id = uint8_t(head[3]);
        piece.Data = QByteArrayView(head).sliced(Pes::prefixSize + piece.Header->Size);
        // The length of a picture may be left out, or have run over.
        pid.Left = length == 0 || Pes::IsVideo(id) ? INT64_MAX : std::max(length - piece.Header->Size, 0);
        pid.IsInPacket = true;
        if (!pid.StreamId && IsOpening())
            NoteFirstPacket(pid, id, piece);
        if (pid.SubStream && piece.Data.size() >= Pes::subStreamHeaderSize) {
            piece.Data = piece.Data.sliced(Pes::subStreamHeaderSize);
            pid.Left = std::max<int64_t>(pid.Left - Pes::subStreamHeaderSize, 0);
        }
    }

    void ReadSecondHeader(TPiece& piece) const
    {
        const TListedStream* listed = tables.Find(piece.Track);
        if (!listed || !listed->Described)
            return;
        const auto second = ReadSyncLayerHeader(listed->Described->Layer, piece.Data);
        // Without a second header's times the piece loses its header, as no frame begins there. If
        // a frame begins but has no time of its own, the PES packet's stays.
        if (!second || second->Pts)
            piece.Header = second;
    }

    void NoteFirstPacket(TPid& pid, int id, const TPiece& piece) const
    {
        pid.StreamId = id;
        const TListedStream* listed = tables.Find(piece.Track);
        // The first byte tells the kind of a private stream only where the payload is aligned, and
        // it isn't asked where the tables already know the content.
        if (id != Pes::privateStream || (listed && listed->Content != Private) || !piece.Header->IsAligned)
            return;
        const auto first = uint8_t(PeekBE16(piece.Data) >> 8);
        if (Pes::IsSubPicture(first))
            throw EHandOver("subtitles");
        if (Pes::IsSubStreamOfSound(first))
            pid.SubStream = first;
    }

    void MoveTo(int64_t position) override
    {
        stream.SeekTo(position);
        // The new position may lie inside a packet, so the step must be found anew and half-read
        // headers dropped. StreamId and SubStream stay, since they are noted during opening alone.
        isInStep = false;
        for (auto& [number, pid] : pids) {
            pid.IsInPacket = false;
            pid.Head.clear();
        }
    }

    TTrackKind KindOf(int track) const override
    {
        const TPid& pid = pids.at(track);
        const TListedStream* listed = tables.Find(track);
        TTrackKind kind;
        // The tables go before the sub-stream, and that before the id of the PES packets, which
        // says least.
        kind.Codecs = listed && listed->Content == Media ? listed->Codecs
            : pid.SubStream                              ? Pes::CodecsOfSubStream(*pid.SubStream)
                                                         : Pes::CodecsOfId(pid.StreamId);
        if (listed) {
            kind.Programme = listed->Programme;
            kind.Language = listed->Language;
            kind.AacConfig = listed->Described ? listed->Described->DecoderConfig : QByteArray();
        } else if (!tables.Streams().empty()) {
            // A stream that the tables leave out is counted to the programme of the first listed
            // one, so that it isn't kept apart from the others.
            kind.Programme = tables.Streams().front().Programme;
        }
        return kind;
    }

    bool MayHaveMoreTracks(Time) const override
    {
        // Without tables nobody can tell how many streams will come, so the answer stays yes.
        return tables.Streams().empty() || std::ranges::any_of(tables.Streams(), [&](const TListedStream& listed) {
            return listed.Content != Data && !HasTrack(listed.Pid);
        });
    }

    TByteReader& stream = context.Stream;
    int spacing = 0;
    bool isInStep = false;
    TProgramTables tables;
    std::map<int, TPid> pids;
    QByteArray head; // which the last piece may look at
};

} // namespace

std::unique_ptr<TDemuxParser> ProbeMpegTSParser(TDemuxContext& context)
{
    // Another container may hold one. Packets of 204 bytes aren't recognised there.
    const TContainerCode kind = DetectContainerFormat(context.Stream.Peek(8192));
    const bool mayBeOurs = KindOf(kind) == TContainerKind::Mpeg || kind == TContainerCode::Unknown;
    return mayBeOurs ? std::make_unique<TTransportStreamParser>(context) : nullptr;
}
