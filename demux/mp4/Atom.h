// The boxes that MP4 and QuickTime files are made of: a size, a type, and fields or further boxes.
// ISO/IEC 14496-12, 4.2
#pragma once

#include "core/streams/ByteReader.h"

#include <optional>

struct TAtomHead {
    uint32_t Type = 0;
    int64_t Size = 0; // of what follows the head; never more than is there
};

inline std::optional<TAtomHead> ReadAtomHead(TByteReader& reader)
{
    constexpr uint64_t toTheEnd = 0, wideSize = 1;
    const int64_t start = reader.Tell();
    uint64_t size = reader.ReadBE32();
    const uint32_t type = reader.ReadLE32();
    if (size == wideSize)
        size = reader.ReadBE64();
    else if (size == toTheEnd)
        size = UINT64_MAX;
    const auto headSize = uint64_t(reader.Tell() - start);
    if (reader.HasRunOut() || size < headSize)
        return {};
    return TAtomHead { type, int64_t(std::min(size - headSize, uint64_t(reader.Left()))) };
}

// An atom in memory. Without bytes it may stand for one that isn't there.
struct TAtom {
    uint32_t Type = 0;
    QByteArrayView Bytes;

    explicit operator bool() const { return Type != 0; }

    TAtom From(qsizetype offset) const { return { Type, Bytes.sliced(std::min(offset, Bytes.size())) }; }
    TByteReader Fields() const { return TByteReader(From(4).Bytes); } // behind its version and flags
    int Version() const { return PeekBE16(Bytes) >> 8; }

    // Takes its first child off. One that is damaged ends them.
    std::optional<TAtom> Next()
    {
        TByteReader reader(Bytes);
        const auto head = ReadAtomHead(reader);
        if (!head)
            return {};
        const TAtom child { head->Type, reader.View(head->Size) };
        Bytes = Bytes.sliced(reader.Tell());
        return child;
    }

    TAtom Child(uint32_t type) const // the first of that type
    {
        for (TAtom rest = *this; const auto child = rest.Next();) {
            if (child->Type == type)
                return *child;
        }
        return {};
    }
};
