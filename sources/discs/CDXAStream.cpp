/*
 * Strips raw sectors down to the 2324 bytes of data in each, so that a film reads as one file.
 * Open measures the source and lets FindFilm look for the film's first sector; from then on
 * position 0 is that sector's data. Both FindFilm and ReadAt get their bytes through ReadSector,
 * which keeps one sector and tries damaged ones again. ReadAt holds the lock around that shared
 * sector, while Open takes none and must be over before others read.
 */
#include "sources/discs/CDXAStream.h"

#include "platform/graph/Formats.h"
#include "sources/readers/FormatSniffer.h"

#include <QtEndian>

namespace {

// https://ecma-international.org/publications-and-standards/standards/ecma-130/ and the "Green Book": a sector of mode
// 2 and form 2 has 12 bytes of sync, 4 of address, 8 of subheader, the data, and 4 for finding errors.
constexpr int64_t sectorSize = 2352, dataSize = 2324;
constexpr size_t subheader = 16, dataAt = 24;
constexpr int64_t riffHeader = 44;

using TBytes = std::span<const std::byte>;

bool Has(TBytes bytes, size_t at, std::string_view text)
{
    return bytes.size() >= at + text.size()
        && std::equal(text.begin(), text.end(), bytes.begin() + ptrdiff_t(at),
            [](char one, std::byte other) { return std::byte(one) == other; });
}

uint32_t Number(TBytes bytes, size_t at) { return qFromLittleEndian<uint32_t>(bytes.data() + at); }

// The header names its own length behind two more words than a WAVE file would.
bool IsDiscFile(TBytes start)
{
    return Has(start, 0, "RIFF") && Has(start, 8, "CDXA") && Number(start, 4) == Number(start, 40) + 36;
}

bool IsFormTwo(TBytes sector) { return (sector[subheader + 2] & std::byte(0x20)) != std::byte(0); }

// ECMA-130 section 14.3. A remainder of 0: no error is known.
constexpr auto errorTable = [] {
    std::array<uint32_t, 256> table {};
    for (uint32_t i = 0; i < table.size(); i++) {
        uint32_t value = i;
        for (int bit = 0; bit < 8; bit++)
            value = value & 1 ? value >> 1 ^ 0xD8018001 : value >> 1;
        table[i] = value;
    }
    return table;
}();

// The sum runs over subheader, data and the stored check together, 2336 bytes, which leaves 0 if
// they agree.
bool IsDamaged(TBytes sector)
{
    if (Number(sector, sectorSize - 4) == 0) // it has no check
        return false;
    uint32_t remainder = 0;
    for (const std::byte byte : sector.subspan(subheader))
        remainder = remainder >> 8 ^ errorTable[(remainder ^ uint32_t(byte)) & 0xFF];
    return remainder != 0;
}

} // namespace

bool TCDXAStream::Open(std::shared_ptr<IByteSource> given)
{
    sectors = std::move(given);
    std::array<std::byte, riffHeader> start {};
    const bool isWhole = sectors->ReadAt(0, start) == start.size();
    headerSize = isWhole && IsDiscFile(start) ? int(riffHeader) : 0;
    // A sector cut off at the end is dropped: 23564 bytes with a header make 10 sectors, or 23240
    // bytes of data. FindFilm needs this size.
    size = std::max<int64_t>(sectors->Size() - headerSize, 0) / sectorSize * dataSize;
    return isWhole && FindFilm();
}

// Some tracks begin with empty sectors.
bool TCDXAStream::FindFilm()
{
    constexpr int64_t farthest = 1000;
    const int64_t count = std::min(size / dataSize, farthest);
    for (int64_t number = 0; number < count; number++) {
        ReadSector(number);
        const TBytes data = TBytes(sector).subspan(dataAt, dataSize);
        const bool isAvi = Has(data, 0, "RIFF") && Has(data, 8, "AVI ");
        if (!isAvi && !Has(data, 0, { "\0\0\1\xBA", 4 }) && !Has(data, 0, "OggS") && !Has(data, 0, "\x1A\x45\xDF\xA3"))
            continue;
        if (!IsFormTwo(sector))
            return false;
        skipped = number;
        size -= number * dataSize;
        // The length in a RIFF header leaves out its first 8 bytes. It only ever shortens the
        // film, since it may name more than is there.
        if (isAvi)
            size = std::min(size, int64_t(Number(data, 4)) + 8);
        return true;
    }
    // No known beginning was found, so the last sector looked at must be of form 2 and the format
    // recognised from the first sector on. The sniffer reads this very stream, and ReadAt takes
    // the lock, so it mustn't be held here.
    return count > 0 && IsFormTwo(sector) && SniffFormat(*this).Subtype != GUID_NULL;
}

// A drive may read it right the next time.
void TCDXAStream::ReadSector(int64_t number)
{
    if (cached == number)
        return;
    constexpr int mostReads = 3;
    // Should the read throw, no half-filled sector passes for a good one.
    cached = -1;
    for (int i = 0; i < mostReads; i++) {
        sector.fill(std::byte(0));
        const size_t got = sectors->ReadAt(headerSize + number * sectorSize, sector);
        // A short read isn't tried again, and its rest stays zero. After three damaged reads the
        // last is used as it is.
        if (got < sector.size() || !IsDamaged(sector))
            break;
    }
    cached = number;
}

size_t TCDXAStream::ReadAt(int64_t position, std::span<std::byte> to)
{
    std::lock_guard hold(lock);
    if (position < 0 || position >= size)
        return 0;
    const size_t wanted = size_t(std::min<int64_t>(size - position, int64_t(to.size())));
    for (size_t had = 0; had < wanted;) {
        // 10 bytes at 2320 are 4 from the first sector of the film and 6 from the second.
        const int64_t at = position + int64_t(had), within = at % dataSize;
        ReadSector(at / dataSize + skipped);
        const size_t count = std::min(wanted - had, size_t(dataSize - within));
        std::copy_n(sector.begin() + ptrdiff_t(dataAt) + within, count, to.begin() + ptrdiff_t(had));
        had += count;
    }
    return wanted;
}
