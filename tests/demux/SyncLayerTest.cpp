// No muxer here writes such a transport stream, so the test does. ffprobe reads it too.

#include "demux/mpeg/MpegParser.h"
#include "tests/demux/AgainstFfprobe.h"

namespace {

// Highest byte first: Number(0x1234, 2) gives 12 34. Bits above the given size are dropped.
QByteArray Number(uint64_t value, int size)
{
    QByteArray bytes;
    while (size-- > 0)
        bytes += char(value >> 8 * size);
    return bytes;
}

// fromHex passes over spaces, which here only set the fields apart.
QByteArray Hex(const char* digits) { return QByteArray::fromHex(digits); }
// The length has to stay below 128: in MPEG-4 descriptors the top bit of that byte says that
// another length byte follows.
QByteArray Descriptor(int tag, const QByteArray& content) { return Number(tag, 1) + char(content.size()) + content; }

// Its packets mark start and end, and may have times of 36 bits, 90,000 a second.
QByteArray EsDescriptor(int id, const char* typeAndKind, const QByteArray& config = {})
{
    const QByteArray decoder =
        Hex(typeAndKind) + QByteArray(11, 0) + (config.isEmpty() ? config : Descriptor(5, config));
    return Descriptor(3,
        Number(id, 2) + '\0' + Descriptor(4, decoder) + Descriptor(6, Hex("00 c4 00015f90 00000000 24 00 00 00 0003")));
}

class TWriter {
public:
    void Section(int pid, int table, const QByteArray& body)
    {
        // The 9 counts the five bytes after the length and the four of the checksum. The checksum
        // covers everything from the table number on, so the length must be right before it is
        // computed.
        const QByteArray section = Number(table, 1) + Number(0xB000 + body.size() + 9, 2) + Hex("0001 c1 0000") + body;
        uint32_t sum = 0xFFFFFFFF;
        // The CRC-32 of MPEG, one bit at a time from the highest: the polynomial is applied where
        // the bit shifted out differs from the bit of data.
        for (int bit = 0; bit < section.size() * 8; bit++)
            sum = sum << 1 ^ ((sum >> 31 ^ section[bit / 8] >> (7 - bit % 8)) & 1 ? 0x04C11DB7 : 0);
        // The zero in front says that the section starts right after it.
        Unit(pid, '\0' + section + Number(sum, 4));
    }

    void Frame(int pid, Time time, const QByteArray& frame)
    {
        // A second is added so that sound starting shortly before zero doesn't become a negative
        // number, which would run into the flags above the 36 bits.
        const uint64_t stamp = uint64_t(UnitsOfTime(time + second, 90'000));
        // 0xD sets the marks for start, end and time of showing but not for decoding. With the 36
        // bits of time that makes five bytes. The PES header has no time of its own.
        const QByteArray packet = Hex("840000") + Number(uint64_t(0xD) << 36 | stamp, 5) + frame;
        Unit(pid, Hex("000001fa") + Number(packet.size(), 2) + packet);
    }

    QByteArray Bytes;

private:
    void Unit(int pid, const QByteArray& unit)
    {
        // Each packet has 4 bytes of header, an adaptation field and at most 182 of payload. The
        // field fills what is left: with 182 it has 2 bytes, with 100 it has 84, of which 81 are
        // FF. The counter runs on per pid from one unit to the next.
        for (qsizetype at = 0; at < unit.size(); at += 182) {
            const QByteArray payload = unit.mid(at, 182);
            Bytes += Number(0x47000030 | (at == 0) << 22 | pid << 8 | counters[pid]++ % 16, 4);
            Bytes += (Number(183 - payload.size(), 1) + '\0').leftJustified(184 - payload.size(), '\xFF') + payload;
        }
    }
    std::map<int, int> counters;
};

// Where the two streams are described: within the programme's map, in a section on pid 0x103, or
// there but wrapped in a command.
enum class TDescribed { InTable, InSection, ByCommand };

QByteArray Broadcast(const TAllPackets& film, TDescribed where)
{
    const bool hasDescriptorStream = where != TDescribed::InTable;
    const QByteArray media = EsDescriptor(101, "20 11") + EsDescriptor(102, "40 15", Hex("1188"));
    const QByteArray initial = Descriptor(0x1D,
        Hex("1001") + Descriptor(2, Hex("004f ffffffffff") + (hasDescriptorStream ? EsDescriptor(1, "01 05") : media)));
    TWriter writer;
    writer.Section(0, 0, Hex("0001 e020"));
    // Pid 0x101 is tied to the descriptor with id 101 (0x65) and pid 0x102 to 102 (0x66). Where
    // the descriptions travel apart, pid 0x103 carries them as stream 1.
    writer.Section(0x20, 2,
        Hex("e101") + Number(0xF000 + initial.size(), 2) + initial + Hex("12 e101 f004 1e020065  12 e102 f004 1e020066")
            + Hex(hasDescriptorStream ? "13 e103 f004 1e020001" : ""));
    const QByteArray object = Descriptor(1, Hex("029f") + media);
    if (hasDescriptorStream)
        writer.Section(0x103, 5, where == TDescribed::ByCommand ? Hex("c0") + Descriptor(1, object) : object);
    auto sound = film.Sound.begin();
    for (const TDemuxPacket& picture : film.Pictures) {
        // Sound goes out before the first picture that isn't earlier. What starts after the last
        // picture is left out.
        for (; sound != film.Sound.end() && sound->Start <= picture.Start; sound++)
            writer.Frame(0x102, *sound->Start, sound->Data);
        writer.Frame(0x101, *picture.Start, picture.Data);
    }
    return writer.Bytes;
}

} // namespace

TEST(SyncLayer, ItsStreamsAreFoundAndTimed)
{
    const QString plain = Media(
        "sync-layer-plain.ts", "-f lavfi -i testsrc2=s=96x72:d=2 -f lavfi -i sine=d=2:r=48000 -c:v mpeg4 -c:a aac");
    const TAllPackets film = ReadAllPackets(*Opened(BytesOfFile(plain), ProbeMpegTSParser));
    const QString file = FileOfBytes("sync-layer.ts", Broadcast(film, TDescribed::InSection));
    EXPECT_EQ(DifferencesFromFfprobe(file, ProbeMpegTSParser), "");

    for (const TDescribed where : { TDescribed::InTable, TDescribed::ByCommand }) {
        const TAllPackets read = ReadAllPackets(*Opened(Broadcast(film, where), ProbeMpegTSParser));
        EXPECT_TRUE(std::ranges::equal(read.Pictures, film.Pictures, {}, &TDemuxPacket::Data, &TDemuxPacket::Data));
        // One frame from the middle stands for all, since the end of the sound may not have been
        // written.
        EXPECT_EQ(read.Sound.at(50).Data, film.Sound.at(50).Data);
    }
}
