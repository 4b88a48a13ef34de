#include "sources/network/StationTitles.h"

#include "platform/filters/StreamTitle.h"

bool TStationTitles::ReadTitle()
{
    const auto blocks = from.Read(1);
    const auto text = blocks ? from.Read(uint8_t(blocks->front()) * 16) : std::nullopt;
    if (!text)
        return false;
    if (const auto title = StreamTitleIn(*text))
        onTitle(*title);
    left = interval;
    return true;
}

size_t TStationTitles::Recv(std::span<char> to)
{
    if (interval <= 0)
        return from.ReadSome(to);
    if (left == 0 && !ReadTitle())
        return 0;
    const size_t got = from.ReadSome(to.first(std::min(to.size(), size_t(left))));
    left -= int64_t(got);
    return got;
}
