#include "platform/filters/SwfFilm.h"

#include "platform/filters/OpenedFilm.h"

#include <QtEndian>

#include <array>
#include <zlib.h>

namespace {

struct StatedLength {
    Time Length = 0;        // 0: it doesn't say
    bool IsCertain = false; // not written ahead, and all of the file is there
};

// By its header, which libavformat passes over. "SWF File Format", chapter 2: signature, version, size; then, perhaps
// deflated, the stage's rectangle, rate and count.
StatedLength LengthIn(IAsyncReader& reader)
{
    constexpr size_t plain = 8;
    std::array<uint8_t, 1024> start {};
    size_t size = 0;
    if (!reader.CanSeek() || Failed(reader.SyncRead(0, std::as_writable_bytes(std::span(start)), size))
        || size <= plain)
        return {};
    std::array<uint8_t, 21> header {}; // the longest rectangle has 17 bytes
    uLongf filled = header.size();
    const bool isDeflated = start[0] == 'C';
    if (isDeflated)
        uncompress(header.data(), &filled, &start[plain], uLong(size - plain)); // it fails, when that much is there
    else
        std::copy_n(&start[plain], header.size(), header.begin());

    const size_t bitsOfSide = header[0] >> 3;
    const uint8_t* fields = &header[(5 + 4 * bitsOfSide + 7) / 8];
    const int rate = fields[0] | fields[1] << 8, count = fields[2] | fields[3] << 8; // the rate in 256ths
    int64_t total = 0, available = 0;
    (void)reader.Length(total, available);
    const bool isWhole = isDeflated || qFromLittleEndian<uint32_t>(&start[4]) == total;
    return { rate > 0 ? count * second * 256 / rate : 0, isWhole };
}

} // namespace

SwfFilm::SwfFilm(std::unique_ptr<OpenedFilm> film)
    : Container(std::move(film))
{
    const StatedLength stated = LengthIn(*source->Reader);
    if (stated.Length <= 0)
        return;
    context->duration = av_rescale_q(stated.Length, graphTime, { 1, AV_TIME_BASE });
    if (stated.IsCertain) // else the share of its bytes that were read tells more
        context->duration_estimation_method = AVFMT_DURATION_FROM_STREAM;
}

std::optional<Time> SwfFilm::Seek(Time position, KeyFrame)
{
    return CanSeek() && mainStream >= 0 && Reopen() ? std::optional(position) : std::nullopt;
}
