/*
 * Lists the entries of a ZIP archive from a seekable stream. ReadZipDirectory first takes the
 * short way: FindDirectory locates the central directory from the end of the stream and
 * ReadCentralHeaders parses it. If either gives nothing, WalkLocalHeaders goes from one local
 * header to the next, with FindZipData to get past each header and Inflate to find the end of
 * entries whose sizes come later. The helpers seek the same stream themselves, so they don't rely
 * on where a former call left it.
 */
#include "core/streams/ZipDirectory.h"

#include "platform/text/CodePage.h"

#include <QIODevice>
#include <QtEndian>

#include <algorithm>
#include <zlib.h>

namespace {

using TEntry = TZipArchive::TEntry;

// The signatures are compared as little-endian numbers: the bytes 50 4B 03 04, "PK" and two more,
// read as 0x04034B50.
constexpr uint32_t localHeaderId = 0x04034B50;
constexpr uint32_t centralHeaderId = 0x02014B50;
constexpr uint32_t endId = 0x06054B50;
constexpr uint32_t end64Id = 0x06064B50;
constexpr uint32_t end64LocatorId = 0x07064B50;
constexpr uint32_t descriptorId = 0x08074B50;

constexpr int localHeaderSize = 30, centralHeaderSize = 46, endSize = 22, end64Size = 56, end64LocatorSize = 20;
constexpr int64_t largestDirectory = 64 << 20; // half a million entries
constexpr uint16_t zip64Field = 0x0001;
constexpr uint32_t inZip64Field = 0xFFFFFFFF; // in place of a size that takes more than 32 bits

// Gives 0 past the end of the bytes. No signature here is 0, so after a failed ReadWhole, whose
// result is empty, a comparison with a signature fails without a test of the size.
template <class Number> Number NumberAt(QByteArrayView bytes, qsizetype at)
{
    return at + qsizetype(sizeof(Number)) <= bytes.size() ? qFromLittleEndian<Number>(bytes.data() + at) : Number(0);
}

// Exactly that many bytes, or none.
QByteArray ReadWhole(QIODevice& stream, int64_t position, int64_t length)
{
    // Written as a subtraction because position can be a 64-bit number out of the file, and
    // position + length might overflow.
    if (position < 0 || length < 0 || position > stream.size() - length || !stream.seek(position))
        return {};
    const QByteArray bytes = stream.read(length);
    return bytes.size() == length ? bytes : QByteArray();
}

// Position is counted from the start of the stream, Shift is added to the header positions that
// the directory states.
struct TDirectoryPlace {
    int64_t Position = 0, Size = 0;
    int64_t Shift = 0; // what stands before the archive and isn't counted in it
};

// Goes backwards from the last place where an end record fits, so the record nearest to the end
// wins. Nothing is returned when there is no record or its numbers can't be right; the caller then
// walks the local headers.
std::optional<TDirectoryPlace> FindDirectory(QIODevice& stream, int64_t start)
{
    // The end record is the last thing of the file, but for a comment of up to 65535 bytes.
    const int64_t size = stream.size();
    const int64_t searched = std::min<int64_t>(size - start, endSize + 65535);
    const QByteArray tail = ReadWhole(stream, size - searched, searched);
    for (qsizetype at = tail.size() - endSize; at >= 0; at--) {
        const QByteArrayView end = QByteArrayView(tail).sliced(at);
        // The comment's length at offset 20 has to fit into what follows. That rules out most
        // chance matches of the signature, in the comment for instance.
        if (NumberAt<uint32_t>(end, 0) != endId || at + endSize + NumberAt<uint16_t>(end, 20) > tail.size())
            continue;
        int64_t directoryEnd = size - searched + at;
        int64_t directorySize = NumberAt<uint32_t>(end, 12), position = NumberAt<uint32_t>(end, 16);
        // A ZIP64 archive has a locator right before the end record, and before that the larger
        // record with 64-bit numbers. Without a locator the 32-bit numbers above stay in force.
        const QByteArray locator = ReadWhole(stream, directoryEnd - end64LocatorSize, end64LocatorSize);
        if (NumberAt<uint32_t>(locator, 0) == end64LocatorId) {
            const int64_t record = directoryEnd - end64LocatorSize - end64Size;
            const QByteArray end64 = ReadWhole(stream, record, end64Size);
            if (NumberAt<uint32_t>(end64, 0) != end64Id)
                return {};
            // The directory now ends where the larger record starts, so the end has to move along
            // with the size and the position.
            directoryEnd = record;
            directorySize = NumberAt<int64_t>(end64, 40);
            position = NumberAt<int64_t>(end64, 48);
        }
        // The directory can't reach back before the start of the archive, and the limit keeps a
        // wrong size from taking the memory.
        if (directorySize < 0 || directorySize > std::min(directoryEnd - start, largestDirectory))
            return {};
        // The directory is taken to end right at its end record, so its true place follows from
        // its size. With the record at 1100, a size of 100 and a stated position of 700, it is
        // found at 1000 and Shift is 300.
        const int64_t found = directoryEnd - directorySize;
        return TDirectoryPlace { found, directorySize, std::max<int64_t>(found - position, 0) };
    }
    return {};
}

// Replaces those numbers of the entry that hold the 32-bit marker; the others stay. The extra data
// is a row of blocks, each with a 2-byte id, a 2-byte length and its content.
void ReadZip64Field(QByteArrayView extra, TEntry& entry)
{
    while (extra.size() >= 4) {
        // A length beyond the end is cut to what is left, so that both calls of sliced stay within
        // the bytes.
        const qsizetype length = std::min<qsizetype>(NumberAt<uint16_t>(extra, 2), extra.size() - 4);
        if (NumberAt<uint16_t>(extra, 0) == zip64Field) {
            const QByteArrayView field = extra.sliced(4, length);
            qsizetype at = 0;
            // The order matters: the field holds only the numbers that were marked, one after the
            // other. If Size and Header are marked but PackedSize isn't, Size is read at 0 and
            // Header at 8.
            for (int64_t* number : { &entry.Size, &entry.PackedSize, &entry.Header }) {
                if (*number == inZip64Field) {
                    *number = NumberAt<int64_t>(field, at);
                    at += 8;
                }
            }
            return;
        }
        extra = extra.sliced(4 + length);
    }
}

// Gives nothing when a header runs past the end or when there is none at all. Entries already read
// are dropped then, since the walk over the local headers starts anew.
std::optional<std::vector<TEntry>> ReadCentralHeaders(QIODevice& stream, const TDirectoryPlace& place)
{
    std::vector<TEntry> entries;
    const QByteArray directory = ReadWhole(stream, place.Position, place.Size);
    QByteArrayView rest = directory;
    while (rest.size() >= centralHeaderSize && NumberAt<uint32_t>(rest, 0) == centralHeaderId) {
        const qsizetype name = NumberAt<uint16_t>(rest, 28), extra = NumberAt<uint16_t>(rest, 30);
        const qsizetype length = centralHeaderSize + name + extra + NumberAt<uint16_t>(rest, 32);
        if (length > rest.size())
            return {};
        TEntry entry;
        entry.Flags = NumberAt<uint16_t>(rest, 8);
        entry.Method = NumberAt<uint16_t>(rest, 10);
        entry.Checksum = NumberAt<uint32_t>(rest, 16);
        entry.PackedSize = NumberAt<uint32_t>(rest, 20);
        entry.Size = NumberAt<uint32_t>(rest, 24);
        entry.Header = NumberAt<uint32_t>(rest, 42);
        entry.Name = TextFromBytes(rest.sliced(centralHeaderSize, name));
        // Has to come before Shift is added, because a shifted Header would no longer equal the
        // marker.
        ReadZip64Field(rest.sliced(centralHeaderSize + name, extra), entry);
        entry.Header += place.Shift;
        entries.push_back(std::move(entry));
        rest = rest.sliced(length);
    }
    if (entries.empty())
        return {};
    // The directory may list entries in another order than their data, while indexes count by the
    // data. Entries with the same Header keep the order of the directory.
    std::stable_sort(entries.begin(), entries.end(),
        [](const TEntry& first, const TEntry& second) { return first.Header < second.Header; });
    return entries;
}

// The sizes of a streamed entry stand behind its data, which has to be unpacked to find its end.
std::optional<int64_t> MeasureStreamed(QIODevice& stream, int64_t data, TEntry& entry)
{
    // Size and Checksum are summed up from the unpacked pieces, so the caller sets both to 0
    // first.
    const auto packed = Inflate(stream, data, stream.size() - data, [&](QByteArrayView piece) {
        entry.Size += piece.size();
        entry.Checksum =
            uint32_t(crc32_z(entry.Checksum, reinterpret_cast<const Bytef*>(piece.data()), size_t(piece.size())));
        return true;
    });
    if (!packed)
        return {};
    entry.PackedSize = *packed;
    // The descriptor: perhaps its signature, the checksum, and two sizes of 4 or of 8 bytes.
    const int64_t behind = data + *packed;
    const QByteArray descriptor = ReadWhole(stream, behind, std::min<int64_t>(stream.size() - behind, 28));
    // 12 is the checksum and two 4-byte sizes, 20 the same with 8-byte sizes; a signature makes
    // them 16 and 24. The length is right when the next local header follows. If none does, as
    // after the last entry, the walk ends, but the entry keeps what was measured.
    for (const int length : { 12, 16, 20, 24 }) {
        if (NumberAt<uint32_t>(descriptor, length) == localHeaderId)
            return behind + length;
    }
    return {};
}

// A download that was cut short has no directory yet.
std::vector<TEntry> WalkLocalHeaders(QIODevice& stream, int64_t start)
{
    std::vector<TEntry> entries;
    // Other data may stand before the archive, so the first header is looked for within the first
    // mebibyte.
    const QByteArray head = ReadWhole(stream, start, std::min<int64_t>(stream.size() - start, 1 << 20));
    const qsizetype first = head.indexOf("PK\x03\x04");
    std::optional<int64_t> next;
    if (first >= 0)
        next = start + first;
    while (next) {
        const QByteArray header = ReadWhole(stream, *next, localHeaderSize);
        const auto data = FindZipData(stream, *next);
        // The usual end of the walk: the central directory or the end of the stream stands where a
        // header was expected.
        if (!data)
            break;
        TEntry entry;
        entry.Header = *next;
        entry.Flags = NumberAt<uint16_t>(header, 6);
        entry.Method = NumberAt<uint16_t>(header, 8);
        entry.Checksum = NumberAt<uint32_t>(header, 14);
        entry.PackedSize = NumberAt<uint32_t>(header, 18);
        entry.Size = NumberAt<uint32_t>(header, 22);
        const int64_t name = NumberAt<uint16_t>(header, 26);
        entry.Name = TextFromBytes(ReadWhole(stream, *next + localHeaderSize, name));
        ReadZip64Field(
            ReadWhole(stream, *next + localHeaderSize + name, *data - *next - localHeaderSize - name), entry);
        // An entry that was cut short is still listed; next is then the end of the stream, where
        // no further header is found. As the data starts at least 30 bytes behind the header, each
        // round moves forward.
        next = *data + std::clamp<int64_t>(entry.PackedSize, 0, stream.size() - *data);
        // Only deflated data shows its own end. A stored entry without sizes is listed with a size
        // of 0 and ends the walk; an encrypted one can't be inflated as it stands.
        if ((entry.Flags & sizesFollowFlag) && entry.PackedSize == 0 && !(entry.Flags & encryptedFlag)) {
            entry.Checksum = 0;
            entry.Size = 0;
            next = entry.Method == deflatedMethod ? MeasureStreamed(stream, *data, entry) : std::nullopt;
        }
        entries.push_back(std::move(entry));
    }
    return entries;
}

} // namespace

std::vector<TEntry> ReadZipDirectory(QIODevice& stream, int64_t start)
{
    if (const auto place = FindDirectory(stream, start)) {
        if (auto entries = ReadCentralHeaders(stream, *place))
            return std::move(*entries);
    }
    return WalkLocalHeaders(stream, start);
}

std::optional<int64_t> FindZipData(QIODevice& stream, int64_t header)
{
    const QByteArray bytes = ReadWhole(stream, header, localHeaderSize);
    // The lengths of the name and the extra data come from the local header, since those in the
    // central directory may differ. A header at 100 with a name of 8 bytes and no extra data gives
    // 138.
    const int64_t data = header + localHeaderSize + NumberAt<uint16_t>(bytes, 26) + NumberAt<uint16_t>(bytes, 28);
    return NumberAt<uint32_t>(bytes, 0) == localHeaderId && data <= stream.size() ? std::optional(data) : std::nullopt;
}

std::optional<int64_t> Inflate(
    QIODevice& stream, int64_t position, int64_t atMost, const std::function<bool(QByteArrayView)>& take)
{
    z_stream state {};
    if (!stream.seek(position) || inflateInit2(&state, -MAX_WBITS) != Z_OK) // no header before the data
        return {};
    // Declared after inflateInit2 has succeeded, so inflateEnd runs on each return from here on,
    // and not for a state that was never set up.
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> cleanUp(&state, &inflateEnd);

    QByteArray packed, piece(1 << 16, Qt::Uninitialized);
    int result = Z_OK;
    while (result == Z_OK) {
        // next_in points into packed, so packed may be replaced only when all of it is used up.
        // Then total_in equals what was read, and atMost - total_in is what may still be read; at
        // 0 the read is empty and inflate fails.
        if (state.avail_in == 0) {
            packed = stream.read(std::min<int64_t>(atMost - int64_t(state.total_in), 1 << 16));
            state.next_in = reinterpret_cast<Bytef*>(packed.data());
            state.avail_in = uInt(packed.size());
        }
        state.next_out = reinterpret_cast<Bytef*>(piece.data());
        state.avail_out = uInt(piece.size());
        result = inflate(&state, Z_NO_FLUSH); // without input it fails, which ends data that is cut short
        // The piece may be empty when inflate had input but no output yet. A refusal gives
        // nothing, just as damaged data does, so a caller that has to tell them apart must
        // remember that it refused.
        if (!take(QByteArrayView(piece).first(piece.size() - state.avail_out)))
            return {};
    }
    // total_in leaves out bytes that were read but lie behind the end of the data: of 65536 bytes
    // read, 1000 may belong to the entry, and 1000 is returned.
    return result == Z_STREAM_END ? std::optional(int64_t(state.total_in)) : std::nullopt;
}
