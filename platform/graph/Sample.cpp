#include "platform/graph/Sample.h"

#include <algorithm>
#include <cstring>
#include <new>

void Sample::Release::operator()(std::byte* bytes) const
{
    ::operator delete[](bytes, std::align_val_t(bufferAlignment));
}

void Sample::Reserve(size_t size)
{
    wanted = std::max(wanted, size);
    if (capacity >= wanted)
        return;
    auto* memory =
        static_cast<std::byte*>(::operator new[](wanted + bufferAlignment, std::align_val_t(bufferAlignment)));
    if (bytes && length)
        std::memcpy(memory, bytes.get(), std::min(length, capacity));
    std::memset(memory + wanted, 0, bufferAlignment);
    bytes.reset(memory);
    capacity = wanted;
}

std::span<std::byte> Sample::Buffer()
{
    Reserve(0);
    if (length == 0) // a picture without bytes has no memory either
        planes.reset();
    if (planes) {
        std::byte* to = bytes.get();
        for (const auto& plane : planes->plane) {
            for (int row = 0; row < plane.rowCount; row++, to += plane.rowBytes)
                std::memcpy(to, plane.rows + row * plane.pitch, size_t(plane.rowBytes));
        }
        planes.reset();
    }
    return { bytes.get(), capacity };
}

void Sample::SetLength(size_t filled)
{
    if (filled > capacity && !planes)
        Reserve(filled);
    length = filled;
}

void Sample::SetPlanes(SamplePlanes elsewhere)
{
    length = 0;
    for (const auto& plane : elsewhere.plane)
        length += size_t(plane.rowBytes) * size_t(plane.rowCount);
    wanted = std::max(wanted, length);
    planes = std::move(elsewhere);
}

void Sample::Clear()
{
    static_cast<SampleProperties&>(*this) = {};
    planes.reset();
    length = 0;
}

Allocator::Allocator(int count, size_t size)
    : count(count)
    , size(size)
{
}

int Allocator::Count() const
{
    std::lock_guard hold(lock);
    return count;
}

void Allocator::Open()
{
    std::lock_guard hold(lock);
    isOpen = true;
}

void Allocator::Close()
{
    std::lock_guard hold(lock);
    isOpen = false;
    changed.notify_all();
}

SampleRef Allocator::Get(size_t atLeast)
{
    std::unique_lock hold(lock);
    changed.wait(hold, [this] { return !isOpen || taken < count; });
    if (!isOpen)
        return {};
    taken++;
    std::unique_ptr<Sample> sample;
    if (free.empty()) {
        sample = std::make_unique<Sample>();
    } else {
        sample = std::move(free.back());
        free.pop_back();
    }
    sample->wanted = std::max(size, atLeast);
    return SampleRef(sample.release(), [pool = shared_from_this()](Sample* returned) {
        std::unique_ptr<Sample> owned(returned);
        owned->Clear(); // lets go of what others own before the lock is taken
        std::lock_guard hold(pool->lock);
        pool->free.push_back(std::move(owned));
        pool->taken--;
        pool->changed.notify_one();
    });
}

void Allocator::Want(std::shared_ptr<const MediaType> type)
{
    std::lock_guard hold(lock);
    wish = std::move(type);
}

std::shared_ptr<const MediaType> Allocator::Wanted() const
{
    std::lock_guard hold(lock);
    return wish;
}

void Allocator::Sent(const MediaType& type)
{
    std::lock_guard hold(lock);
    if (wish && *wish == type)
        wish.reset();
}
