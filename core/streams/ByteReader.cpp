/*
 * Serves numbers and blocks from a stretch of bytes between begin and end, with at as the next
 * one. Over memory that stretch is the whole data and there is no source; over a source it is a
 * buffer that Peek refills through Fill when too little is unread. Beyond the quick path of
 * ReadByte, numbers go through View, which moves on and notes a shortage in hasRunOut. That mark
 * stays until SeekTo or LookForMore clears it.
 */
#include "core/streams/ByteReader.h"

#include <QIODevice>
#include <QtEndian>

#include <cstring>

namespace {

template <class Number> Number PeekBE(QByteArrayView bytes, qsizetype offset)
{
    // Subtracting from the size can't overflow, as adding to a large offset could; with too few
    // bytes the difference is negative and no offset fits.
    const bool fits = offset >= 0 && offset <= bytes.size() - qsizetype(sizeof(Number));
    return fits ? qFromBigEndian<Number>(bytes.data() + offset) : 0;
}

} // namespace

TByteReader::TByteReader(QByteArrayView memory)
    : begin(reinterpret_cast<const uint8_t*>(memory.data()))
    , at(begin)
    , end(begin + memory.size())
    , size(memory.size())
{
}

TByteReader::TByteReader(IByteSource& source)
    : source(&source)
    , buffer(new uint8_t[bufferSize])
    , size(source.Size())
    , isArriving(size < 0 || source.Supply() == TSupply::Arriving)
{
    StandAt(0);
}

// With an empty buffer.
void TByteReader::StandAt(int64_t position)
{
    start = position;
    begin = at = end = buffer.get();
}

// Keeps what is unread, and adds what follows it: of what is still arriving no more than is needed.
void TByteReader::Fill(int64_t needed)
{
    constexpr int64_t smallStep = 4096;
    const int64_t step = isArriving ? std::max(needed, smallStep) : bufferSize;
    // Left() counts from at, so most includes what is unread: with 100 bytes kept, a full refill
    // reads 65'436. Peek(10) tops the buffer of an arriving source up to 4'096 only.
    const int64_t most = std::min({ step, bufferSize, Left() });
    const int64_t kept = end - at, room = most - kept;
    if (!source || room <= 0)
        return;
    // The unread bytes go to the front first, perhaps onto themselves, hence memmove. StandAt then
    // takes its place from Tell(), which still sees the old start and at.
    std::memmove(buffer.get(), at, size_t(kept));
    StandAt(Tell());
    end += kept;
    end += source->ReadAt(start + kept, std::as_writable_bytes(std::span(buffer.get() + kept, size_t(room))));
}

uint8_t TByteReader::ReadByteSlowly()
{
    const QByteArrayView one = View(1);
    return one.isEmpty() ? 0 : uint8_t(one[0]);
}

uint64_t TByteReader::ReadBE(int bytes)
{
    const QByteArrayView digits = View(bytes);
    uint64_t number = 0;
    for (const char digit : digits)
        number = number << 8 | uint8_t(digit);
    return digits.size() == bytes ? number : 0;
}

uint64_t TByteReader::ReadLE(int bytes)
{
    const QByteArrayView digits = View(bytes);
    uint64_t number = 0;
    for (qsizetype i = digits.size(); i-- > 0;)
        number = number << 8 | uint8_t(digits[i]);
    return digits.size() == bytes ? number : 0;
}

QByteArrayView TByteReader::Peek(int64_t count)
{
    if (end - at < count)
        Fill(count);
    return { at, qsizetype(std::clamp<int64_t>(count, 0, end - at)) };
}

QByteArrayView TByteReader::View(int64_t count)
{
    const QByteArrayView bytes = Peek(count);
    at += bytes.size();
    hasRunOut |= bytes.size() != count;
    return bytes;
}

size_t TByteReader::ReadBlock(std::span<std::byte> to)
{
    size_t had = 0;
    const auto take = [&](QByteArrayView bytes) {
        std::copy_n(reinterpret_cast<const std::byte*>(bytes.data()), bytes.size(), to.data() + had);
        had += size_t(bytes.size());
    };
    // What the buffer holds comes first, so that Tell() afterwards is the place where the source
    // must go on. A rest of 32'768 bytes or more then goes straight to its target, and the buffer
    // starts empty behind it.
    take(View(std::min<int64_t>(int64_t(to.size()), end - at)));
    const int64_t rest = int64_t(to.size() - had);
    if (source && rest >= bufferSize / 2) { // past the buffer
        const size_t got = source->ReadAt(Tell(), to.subspan(had, size_t(std::min(rest, Left()))));
        StandAt(Tell() + int64_t(got));
        had += got;
    } else {
        take(View(rest));
    }
    hasRunOut |= had < to.size();
    return had;
}

QByteArray TByteReader::ReadBlock(int64_t count)
{
    const int64_t there = std::min(count, Left());
    if (there < 0 || there > largestBlock) {
        Skip(std::max<int64_t>(there, 0));
        hasRunOut = true;
        return {};
    }
    QByteArray block(there, Qt::Uninitialized);
    block.truncate(qsizetype(ReadBlock(std::as_writable_bytes(std::span(block.data(), size_t(there))))));
    hasRunOut |= there < count;
    return block;
}

bool TByteReader::SeekTo(int64_t position)
{
    const int64_t place = std::clamp(position, int64_t(0), size < 0 ? INT64_MAX / 2 : size);
    // Within the stretch, its end included, only at moves, so that a short step back costs no
    // read. Over memory every place falls here, and it must, since there is no buffer to stand in.
    if (place >= start && place - start <= end - begin)
        at = begin + (place - start);
    else
        StandAt(place);
    hasRunOut = place != position;
    return !hasRunOut;
}

bool TByteReader::Skip(int64_t delta)
{
    // SeekTo clears the mark, but Skip is one of a run of reads and must keep an earlier shortage.
    const bool hadRunOut = hasRunOut;
    const bool isThere = SeekTo(delta > INT64_MAX - Tell() ? INT64_MAX : Tell() + delta);
    hasRunOut |= hadRunOut;
    return isThere;
}

bool TByteReader::LookForMore()
{
    const int64_t now = source ? source->Size() : size;
    if (size < 0 || now <= size)
        return false;
    size = now;
    hasRunOut = false;
    return true;
}

uint16_t PeekBE16(QByteArrayView bytes, qsizetype offset) { return PeekBE<uint16_t>(bytes, offset); }

uint32_t PeekBE32(QByteArrayView bytes, qsizetype offset) { return PeekBE<uint32_t>(bytes, offset); }

QByteArray ReadAt(QIODevice& file, int64_t position, int64_t length)
{
    if (position < 0 || length <= 0 || position >= file.size() || !file.seek(position))
        return {};
    return file.read(std::min<int64_t>(length, file.size() - position));
}
