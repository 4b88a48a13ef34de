/*
 * Copies UTF-8 text into a fixed place, cut at a character's start if it is too long.
 */
#include "core/texts/CopyText.h"

#include <algorithm>

void CopyText(QByteArrayView utf8, std::span<char> place)
{
    if (place.empty())
        return;
    constexpr int longestCharacter = 4;
    const auto continues = [&](size_t at) { return (uint8_t(utf8[qsizetype(at)]) & 0xC0) == 0x80; };
    const size_t room = place.size() - 1;
    size_t end = std::min(room, size_t(utf8.size()));
    // Steps back while the first byte left out continues a character. With room for 5 bytes,
    // "abcd" and a three-byte character end at 4.
    while (end < size_t(utf8.size()) && end > 0 && room - end < longestCharacter && continues(end))
        end--;
    std::ranges::copy(utf8.first(qsizetype(end)), place.begin());
    place[end] = 0;
}
