#include "filterbase/streams/ASyncReaderStream.h"

TASyncReaderStream::TASyncReaderStream(std::shared_ptr<IAsyncReader> reader)
    : reader(std::move(reader))
{
    Size();
}

int64_t TASyncReaderStream::Size()
{
    if (Failed(reader->Length(total, available)))
        total = available = -1;
    if (total >= 0)
        total = std::max(total, available);
    return total;
}

size_t TASyncReaderStream::ReadAt(int64_t position, std::span<std::byte> to)
{
    if (available < total && available < Size())
        to = to.first(size_t(std::clamp<int64_t>(available - position, 0, std::ssize(to))));
    size_t actual = 0;
    if (!to.empty() && Failed(reader->SyncRead(position, to, actual)))
        throw EReadFailed("reading at byte " + std::to_string(position) + " failed or was called off");
    return actual;
}
