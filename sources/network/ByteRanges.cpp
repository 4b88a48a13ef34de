#include "sources/network/ByteRanges.h"

#include <algorithm>
#include <iterator>

void TByteRanges::Add(int64_t from, int64_t to)
{
    if (from >= to)
        return;
    auto piece = pieces.upper_bound(from);
    if (piece != pieces.begin() && std::prev(piece)->second >= from)
        --piece;
    while (piece != pieces.end() && piece->first <= to) {
        from = std::min(from, piece->first);
        to = std::max(to, piece->second);
        count -= piece->second - piece->first;
        piece = pieces.erase(piece);
    }
    pieces[from] = to;
    count += to - from;
}

void TByteRanges::Remove(int64_t from, int64_t to)
{
    if (from >= to)
        return;
    Add(from, to); // one piece around it all
    const auto piece = std::prev(pieces.upper_bound(from));
    const auto [first, last] = *piece;
    pieces.erase(piece);
    count -= last - first;
    Add(first, from);
    Add(to, last);
}

int64_t TByteRanges::EndOf(int64_t position) const
{
    const auto behind = pieces.upper_bound(position);
    return behind == pieces.begin() ? position : std::max(position, std::prev(behind)->second);
}
