/*
 * Gives out the sectors of a title set as one stream and, if asked, moves the times in them so
 * that they run on from title to title. JoinClocks works out one shift for each film and has to
 * come before reading, or the times would jump in between. ReadAt cuts a request into sectors, and
 * ReadSectors fetches them and applies the shift of the film they belong to. The lock is taken in
 * JoinClocks and ReadAt; ReadSectors relies on its caller for it.
 */
#include "sources/discs/VTSStream.h"

#include <QtEndian>

#include <algorithm>

namespace {

using TSector = std::span<std::byte, size_t(TSectorFile::SectorSize)>;

// The first sector of each unit says when it begins and ends: http://dvd.sourceforge.net/dvdinfo/pci_pkt.html
constexpr size_t unitPlace = 0x26, unitStart = 0x39, unitEnd = 0x3D;

bool BeginsUnit(TSector sector) { return qFromBigEndian<uint32_t>(sector.data() + unitPlace) == 0x1BF; }

void ShiftNumber(std::byte* at, int64_t by) { qToBigEndian(uint32_t(qFromBigEndian<uint32_t>(at) + by), at); }

// ISO/IEC 13818-1 section 2.4.3.7: 33 bits with marks between them.
void ShiftStamp(std::byte* at, int64_t by)
{
    const auto byte = [&](int i) { return int64_t(at[i]); };
    // The five bytes carry 3, 8, 7, 8 and 7 bits of the stamp.
    const int64_t stamp =
        ((byte(0) >> 1 & 7) << 30 | byte(1) << 22 | byte(2) >> 1 << 15 | byte(3) << 7 | byte(4) >> 1) + by;
    at[0] = (at[0] & std::byte(0xF1)) | std::byte(stamp >> 29 & 0x0E);
    at[1] = std::byte(stamp >> 22);
    // The lowest bit is a mark that must be 1; the stamp's bit 14, which it covers, goes into the
    // next byte. A new stamp of 180000 ends in 00 0B 7E 41.
    at[2] = std::byte(stamp >> 14 | 1);
    at[3] = std::byte(stamp >> 7);
    at[4] = std::byte(stamp << 1 | 1);
}

void ShiftSector(TSector sector, int64_t by)
{
    constexpr size_t packHead = 14, packetHead = 9, stampSize = 5;
    if (BeginsUnit(sector)) {
        ShiftNumber(&sector[unitStart], by);
        ShiftNumber(&sector[unitEnd], by);
        return;
    }
    // The low three bits of the pack header's last byte count the stuffing behind it. The limit
    // leaves room for two stamps, so neither needs a check of its own.
    for (size_t at = packHead + size_t(sector[packHead - 1] & std::byte(7));
         at + packetHead + 2 * stampSize <= sector.size();) {
        const uint32_t code = qFromBigEndian<uint32_t>(&sector[at]);
        const bool hasStamps = code == 0x1BD || (code >= 0x1C0 && code < 0x1F0);
        if (code >> 8 != 1)
            break;
        if (hasStamps && (sector[at + 7] & std::byte(0x80)) != std::byte(0))
            ShiftStamp(&sector[at + packetHead], by);
        if (hasStamps && (sector[at + 7] & std::byte(0xC0)) == std::byte(0xC0))
            ShiftStamp(&sector[at + packetHead + stampSize], by);
        // The length counts from behind its own field, which ends 6 bytes into the packet.
        at += 6 + qFromBigEndian<uint16_t>(&sector[at + 4]);
    }
}

} // namespace

void TVTSStream::JoinClocks()
{
    std::lock_guard hold(lock);
    int64_t clock = 0;
    std::vector<TShift> found;
    for (const TVobFile::TFilm& film : files.Films()) {
        std::array<std::byte, size_t(TSectorFile::SectorSize)> first, last;
        // If one film can't be measured, no shift is changed at all. The times are read from the
        // files directly, so they are the unshifted ones.
        if (!files.ReadSectors(film.Start, first) || !files.ReadSectors(film.LastUnit, last) || !BeginsUnit(first)
            || !BeginsUnit(last))
            return;
        const int64_t begins = qFromBigEndian<uint32_t>(&first[unitStart]),
                      ends = qFromBigEndian<uint32_t>(&last[unitEnd]);
        // The first film keeps its clock. If it ends at 90500 and the next runs from 0 to 45000,
        // that one is shifted by 90500 and the clock stands at 135500.
        found.push_back({ film.Start, found.empty() ? 0 : clock - begins });
        clock = ends + found.back().By;
    }
    shifts = std::move(found);
}

size_t TVTSStream::ReadSectors(int64_t first, std::span<std::byte> to)
{
    constexpr size_t size = TSectorFile::SectorSize;
    const size_t count = files.ReadSectors(first, to);
    for (size_t i = 0; i < count && !shifts.empty(); i++) {
        // The last shift that starts at or before the sector is the one for its film; this needs
        // them in ascending order, as Films gives them.
        const auto next = std::ranges::upper_bound(shifts, first + int64_t(i), {}, &TShift::Start);
        if (next != shifts.begin() && std::prev(next)->By != 0)
            ShiftSector(to.subspan(i * size).first<size>(), std::prev(next)->By);
    }
    return count;
}

// Whole sectors go where they belong at once; only the ends of a read take a way round.
size_t TVTSStream::ReadAt(int64_t position, std::span<std::byte> to)
{
    constexpr int64_t sector = TSectorFile::SectorSize;
    std::lock_guard hold(lock);
    size_t had = 0;
    while (had < to.size() && position >= 0) {
        const int64_t at = position + int64_t(had), within = at % sector;
        const size_t left = to.size() - had;
        if (within == 0 && left >= size_t(sector)) {
            // May stop early where one file of the set ends; the loop then goes on in the next.
            const size_t count = ReadSectors(at / sector, to.subspan(had, left - left % size_t(sector)));
            if (count == 0)
                break;
            had += count * size_t(sector);
            continue;
        }
        std::array<std::byte, size_t(sector)> one;
        if (ReadSectors(at / sector, one) == 0)
            break;
        const size_t count = std::min(left, size_t(sector - within));
        std::copy_n(one.begin() + within, count, to.begin() + ptrdiff_t(had));
        had += count;
    }
    return had;
}
