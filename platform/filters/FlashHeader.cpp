// "SWF File Format", chapter 2: signature, version, size; then, perhaps deflated, the stage's rectangle, rate and
// count.
#include "platform/filters/FlashHeader.h"

#include <array>
#include <zlib.h>

Time FlashMovieLength(IAsyncReader& reader)
{
    constexpr size_t plain = 8;
    std::array<uint8_t, 1024> start {};
    size_t size = 0;
    if (!reader.CanSeek() || Failed(reader.SyncRead(0, std::as_writable_bytes(std::span(start)), size))
        || size <= plain)
        return 0;
    std::array<uint8_t, 21> header {}; // the longest rectangle has 17 bytes
    uLongf filled = header.size();
    if (start[0] == 'C')
        uncompress(header.data(), &filled, &start[plain], uLong(size - plain)); // it fails, when that much is there
    else
        std::copy_n(&start[plain], header.size(), header.begin());

    const size_t bitsOfSide = header[0] >> 3;
    const uint8_t* fields = &header[(5 + 4 * bitsOfSide + 7) / 8];
    const int rate = fields[0] | fields[1] << 8, count = fields[2] | fields[3] << 8; // the rate in 256ths
    return rate > 0 ? count * second * 256 / rate : 0;
}
