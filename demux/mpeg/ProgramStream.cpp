// Program streams: the files of DVDs and video CDs, and ".mpg". ISO/IEC 13818-1 section 2.5, ISO/IEC 11172-1

#include "demux/mpeg/MpegParser.h"
#include "filterbase/formats/ContainerFormat.h"

namespace {

// The size is given because the text begins with zeros, which would otherwise end it.
constexpr QByteArrayView startCode("\0\0\1", 3);

// Tracks are numbered so: MPEG audio from 0, the sub-streams of the private stream as they number themselves, then
// pictures.
constexpr int firstAc3Track = 0x80, firstVideoTrack = 0x100, firstVC1Track = 0x200;

// The byte behind the code must have the fixed bits of MPEG-1 (0010xxx1) or MPEG-2 (01xxx1xx), so
// that a chance match in the data rarely passes.
bool BeginsPack(QByteArrayView bytes)
{
    const int first = PeekBE16(bytes, 3) & 0xFF;
    return PeekBE32(bytes) == (0x100 | Pes::packHeader) && ((first & 0xF1) == 0x21 || (first & 0xC4) == 0x44);
}

// Walks the file from packet to packet. FindPacket stops on a start code it believes in, NextPiece
// reads the whole packet there, and ReadPesPacket strips its headers and names its track. What is
// learnt while opening, the map's types and the form of the private stream, stays in force for all
// later reading.
class TProgramStreamParser : public TMpegParser {
public:
    explicit TProgramStreamParser(TDemuxContext& context)
        : TMpegParser(context)
    {
    }

    bool Open() override { return FindTracks(); }

private:
    std::optional<TPiece> NextPiece(int64_t limit) override
    {
        while (FindPacket(limit)) {
            // Taken before the start code is read, so that moving to a piece's position finds its
            // packet again.
            const int64_t position = stream.Tell();
            const int id = stream.ReadBE32() & 0xFF;
            const QByteArrayView packet = stream.View(stream.ReadBE16());
            if (id == Pes::programStreamMap && IsOpening())
                ReadProgramStreamMap(TByteReader(packet));
            else if (auto piece = ReadPesPacket(id, packet, position))
                return piece;
        }
        return {};
    }

    // Sound may hold anything, so out of step a packet counts only behind a pack header or before another packet.
    bool FindPacket(int64_t limit)
    {
        while (stream.Tell() < limit) {
            const QByteArrayView ahead = stream.Peek(4096);
            // Too little for a prefix can only be the end. It is skipped so that the stream stands
            // there.
            if (ahead.size() < Pes::prefixSize) {
                stream.Skip(ahead.size());
                return false;
            }
            if (!ahead.startsWith(startCode)) {
                const qsizetype next = ahead.indexOf(startCode);
                // The last two bytes stay, as they may be the zeros of a start code that the view
                // cuts in two.
                stream.Skip(next < 0 ? ahead.size() - 2 : next);
                isInStep &= next >= 0 && next < 32; // the fields of a pack header, and stuffing
                continue;
            }
            // These codes also occur inside the data of pictures, and have no length to follow. Of
            // them only a true pack header puts the reader in step.
            if (uint8_t(ahead[3]) <= Pes::packHeader) {
                isInStep = BeginsPack(ahead);
            } else {
                const int size = Pes::prefixSize + PeekBE16(ahead, 4);
                // A packet of length 2028 takes 2034 bytes, and the three behind them must be a
                // start code. At the end of the file there is nothing to compare, so it is
                // believed.
                if (const auto whole = stream.Peek(size + 3); !isInStep)
                    isInStep = whole.size() < size + 3 || whole.endsWith(startCode);
                if (isInStep)
                    return true;
            }
            // Only the code is passed, not the supposed length, which may be chance data that
            // hides a real packet.
            stream.Skip(startCode.size());
        }
        return false;
    }

    std::optional<TPiece> ReadPesPacket(int id, QByteArrayView packet, int64_t position)
    {
        if (!Pes::IsAudio(id) && !Pes::IsVideo(id) && id != Pes::privateStream && id != Pes::extendedStream)
            return {};
        const auto header = Pes::ReadHeader(packet);
        // An empty payload is dropped here, so ReadSubStream may look at the first byte.
        if (!header || header->Size == packet.size())
            return {};
        TPiece piece { TrackOfId(id), position, header, packet.sliced(header->Size) };
        // Such streams all share one id; the extension tells them apart, so 0x55 becomes track
        // 0x255.
        if (id == Pes::extendedStream)
            piece.Track = firstVC1Track + header->IdExtension;
        if (id == Pes::privateStream && !ReadSubStream(piece))
            return {};
        return piece;
    }

    static int TrackOfId(int id) { return Pes::IsAudio(id) ? id - 0xC0 : firstVideoTrack + id - 0xE0; }

    bool ReadSubStream(TPiece& piece)
    {
        // The first private packet met while opening decides for the whole file: 0x0B77 is the
        // sync word with which an AC-3 frame begins.
        if (IsOpening() && !isBareAc3)
            isBareAc3 = PeekBE16(piece.Data) == 0x0B77;
        piece.Track = isBareAc3 == true ? firstAc3Track : uint8_t(piece.Data[0]);
        if (isBareAc3 == true)
            return true;
        if (Pes::IsSubPicture(piece.Track) && IsOpening())
            throw EHandOver("subtitles");
        // Once the file is open, pictures of subtitles end here too and are passed over.
        if (!Pes::IsSubStreamOfSound(piece.Track) || piece.Data.size() <= Pes::subStreamHeaderSize)
            return false;
        piece.Data = piece.Data.sliced(Pes::subStreamHeaderSize);
        return true;
    }

    // Section 2.5.4
    void ReadProgramStreamMap(TByteReader map)
    {
        // A map that isn't in force yet is left unread.
        const bool isCurrent = map.ReadBE16() & 0x8000;
        map.Skip(map.ReadBE16()); // descriptors
        for (TByteReader entries = map.Part(map.ReadBE16()); isCurrent && entries.Left() >= 4;) {
            const int type = entries.ReadByte(), id = entries.ReadByte();
            if (Pes::IsAudio(id) || Pes::IsVideo(id))
                streamTypes[TrackOfId(id)] = type;
            entries.Skip(entries.ReadBE16());
        }
    }

    void MoveTo(int64_t position) override
    {
        stream.SeekTo(position);
        // The new place may lie inside a packet, so the next one has to prove itself again.
        isInStep = false;
    }

    TTrackKind KindOf(int track) const override
    {
        TTrackKind kind;
        // The map goes before the guess by number, even where its type is one that has no codec
        // here.
        if (const auto type = streamTypes.find(track); type != streamTypes.end())
            kind.Codecs = Pes::CodecsOfType(type->second);
        else if (track >= firstVC1Track + 0x55 && track <= firstVC1Track + 0x5F)
            kind.Codecs = { vc1Codec };
        else if (track >= firstVideoTrack)
            kind.Codecs = track < firstVC1Track ? Pes::CodecsOfId(0xE0) : Pes::TCodecs {};
        else
            kind.Codecs = track < firstAc3Track ? Pes::CodecsOfId(0xC0) : Pes::CodecsOfSubStream(track);
        return kind;
    }

    // Nothing announces a stream.
    bool MayHaveMoreTracks(Time read) const override { return read < 6 * second; }

    TByteReader& stream = context.Stream;
    bool isInStep = false;
    std::optional<bool> isBareAc3; // the private stream has no sub-streams
    std::map<int, int> streamTypes;
};

} // namespace

std::unique_ptr<TDemuxParser> ProbeMpegPSParser(TDemuxContext& context)
{
    const QByteArrayView first = context.Stream.Peek(TByteReader::bufferSize);
    const uint32_t code = PeekBE32(first);
    const int length = PeekBE16(first, 4);
    const bool beginsPacket = (code == 0x1E0 || code == 0x1C0) && length >= 2 && length <= 2048;
    bool isOurs = BeginsPack(first) || beginsPacket;
    // A pack header alone isn't enough, since other containers may hold one near their beginning;
    // the detected format must agree.
    if (!isOurs) { // a piece of one, or a track of a video CD; not another container that holds one
        const bool hasPack =
            first.first(std::min<qsizetype>(first.size(), 4096)).contains(QByteArrayView("\0\0\1\xBA", 4));
        const TContainerCode kind = DetectContainerFormat(context.Stream.ReadBlock(containerStart));
        const bool isStream = kind == TContainerCode::ProgramStream || kind == TContainerCode::SystemStream;
        isOurs = kind == TContainerCode::VideoCd || (isStream && hasPack);
    }
    return isOurs ? std::make_unique<TProgramStreamParser>(context) : nullptr;
}
