#include "sources/archives/FileSection.h"

size_t TFileSection::ReadAt(int64_t position, std::span<std::byte> to)
{
    const int64_t left = Size() - position;
    if (position < 0 || left <= 0)
        return 0;
    size_t actual = 0;
    if (Failed(file.Read(start + position, to.first(size_t(std::min<int64_t>(left, int64_t(to.size())))), actual)))
        throw EReadFailed("the disk doesn't answer");
    return actual;
}
