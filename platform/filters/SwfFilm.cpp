#include "platform/filters/SwfFilm.h"

#include "platform/filters/OpenedFilm.h"

#include <array>
#include <zlib.h>

// How long it is by its header, which libavformat passes over. 0: it doesn't say. "SWF File Format", chapter 2:
// signature, version, size; then, perhaps deflated, the stage's rectangle, rate and count.
static Time LengthIn(IAsyncReader& reader)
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

SwfFilm::SwfFilm(std::unique_ptr<OpenedFilm> film)
    : Container(std::move(film))
{
    if (const Time length = LengthIn(*source->Reader); length > 0)
        context->duration = av_rescale_q(length, graphTime, { 1, AV_TIME_BASE });
}

std::optional<Time> SwfFilm::Seek(Time position, KeyFrame)
{
    return CanSeek() && mainStream >= 0 && Reopen() ? std::optional(position) : std::nullopt;
}
