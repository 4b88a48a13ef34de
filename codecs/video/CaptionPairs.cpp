#include "codecs/video/CaptionPairs.h"

#include <algorithm>

namespace {

constexpr size_t pairSize = 3; // a mark of the field, and the two bytes
constexpr char firstField = '\xFC', secondField = '\xFD';

template <size_t size> bool Begins(std::span<const uint8_t> bytes, const uint8_t (&mark)[size])
{
    return bytes.size() > size && std::ranges::equal(bytes.first(size), mark);
}

} // namespace

QByteArray CaptionPairsOf(std::span<const uint8_t> userData)
{
    constexpr uint8_t disc[] = { 'C', 'C', 0x01, 0xF8 };
    constexpr uint8_t television[] = { 'G', 'A', '9', '4', 0x03 }; // ATSC A/53 part 4, section 6.2.3
    QByteArray pairs;
    if (Begins(userData, disc)) {
        // The count in the next byte is often wrong; what is a pair begins with this mark.
        for (auto rest = userData.subspan(5); rest.size() >= pairSize && rest[0] >= 0xFE; rest = rest.subspan(pairSize))
            pairs.append(rest[0] & 1 ? firstField : secondField).append(char(rest[1])).append(char(rest[2]));
    } else if (Begins(userData, television) && userData.size() > 7 && (userData[5] & 0x40)) {
        const auto bytes = userData.subspan(7);
        const size_t size = std::min(pairSize * (userData[5] & 0x1F), bytes.size() / pairSize * pairSize);
        pairs.append(reinterpret_cast<const char*>(bytes.data()), qsizetype(size));
    }
    return pairs;
}
