#include "sources/discs/VTSStream.h"

// Whole sectors go where they belong at once; only the ends of a read take a way round.
size_t TVTSStream::ReadAt(int64_t position, std::span<std::byte> to)
{
    constexpr int64_t sector = TLBAFile::SectorSize;
    std::lock_guard hold(lock);
    size_t had = 0;
    while (had < to.size() && position >= 0) {
        const int64_t at = position + int64_t(had), within = at % sector;
        const size_t left = to.size() - had;
        if (within == 0 && left >= size_t(sector)) {
            const size_t count = files.ReadSectors(at / sector, to.subspan(had, left - left % size_t(sector)));
            if (count == 0)
                break;
            had += count * size_t(sector);
            continue;
        }
        std::array<std::byte, size_t(sector)> one;
        if (files.ReadSectors(at / sector, one) == 0)
            break;
        const size_t count = std::min(left, size_t(sector - within));
        std::copy_n(one.begin() + within, count, to.begin() + ptrdiff_t(had));
        had += count;
    }
    return had;
}
