#include "filterbase/streams/ASyncReaderStream.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/PatientFile.h"
#include "platform/filters/SplitterBase.h"
#include "platform/filters/SplitterEvents.h"

TASyncReaderStream::TASyncReaderStream(std::shared_ptr<IAsyncReader> reader)
    : reader(std::move(reader))
{
    PassOverSpots(*this->reader);
    Size();
}

int64_t TASyncReaderStream::Size()
{
    int64_t length = 0, here = 0;
    if (Failed(reader->Length(length, here)))
        length = here = -1;
    if (length >= 0)
        length = std::max(length, here);
    available = here;
    total = length;
    return length;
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

TSupply TASyncReaderStream::Supply()
{
    const auto pin = std::dynamic_pointer_cast<Pin>(reader);
    const auto file = pin ? Query<IReadsFile>(&pin->filter) : nullptr;
    if (file && file->FileKind() == PatientFile::Kind::BeingWritten)
        return TSupply::Growing;
    const bool isDownload =
        std::dynamic_pointer_cast<IAddress>(reader) || (pin && Query<IAMOpenProgress>(&pin->filter));
    return isDownload || available < Size() ? TSupply::Arriving : TSupply::OnDisk;
}

int64_t TASyncReaderStream::Arrived() { return ArrivedInOrder(*reader); }

int64_t TASyncReaderStream::ReadyAhead() const { return ::ReadyAhead(*reader); }

void TASyncReaderStream::Interrupt(bool interrupted)
{
    if (interrupted)
        reader->BeginFlush();
    else
        reader->EndFlush();
}
