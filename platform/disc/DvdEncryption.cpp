#include "platform/disc/DvdEncryption.h"

#include "platform/disc/DvdPack.h"

#include <algorithm>
#include <vector>

namespace {

// ISO/IEC 13818-1 section 2.4.3.7: each packet of a stream says whether it is scrambled. Who decrypts clears the mark.
bool IsScrambled(std::span<const uint8_t> pack)
{
    constexpr size_t packHeader = 14, flags = packHeader + 6;
    const uint8_t stream = pack[packHeader + 3];
    const bool isFilm = stream == 0xBD || (stream >= 0xC0 && stream < 0xF0);
    return isFilm && (pack[flags] & 0x30);
}

} // namespace

bool IsEncrypted(dvd_reader_t* disc, int titleSet)
{
    constexpr int sectors = 64; // of an encrypted film every second one is
    const std::unique_ptr<dvd_file_t, decltype(&DVDCloseFile)> film(
        DVDOpenFile(disc, titleSet, DVD_READ_TITLE_VOBS), DVDCloseFile);
    if (!film)
        return false;
    std::vector<uint8_t> bytes(sectors * DvdSector);
    const ssize_t middle = std::max<ssize_t>(DVDFileSize(film.get()) - sectors, 0) / 2;
    const ssize_t got = DVDReadBlocks(film.get(), int(middle), sectors, bytes.data());
    for (ssize_t i = 0; i < got; i++) {
        if (IsScrambled(std::span(bytes).subspan(size_t(i) * DvdSector, DvdSector)))
            return true;
    }
    return false;
}
