// What flows over a connection. A value: copied freely, compared byte for byte.
#pragma once

#include "platform/graph/Guid.h"

#include <QByteArray>

#include <cstdint>

struct MediaType {
    Guid major;
    Guid subtype;
    Guid formatType;
    bool fixedSizeSamples = false;
    uint32_t sampleSize = 0; // may be set although samples differ in size
    bool temporalCompression = false;
    QByteArray format; // the format block, in its published byte layout

    // The format block as one of the packed records of Formats.h; null when this type carries
    // another format, or the block is too short for the record.
    template <class Block> const Block* As() const
    {
        return Fits<Block>() ? reinterpret_cast<const Block*>(format.constData()) : nullptr;
    }

    // The same to write in; this type gets a block of its own.
    template <class Block> Block* Edit() { return Fits<Block>() ? reinterpret_cast<Block*>(format.data()) : nullptr; }

    // A type may be asked for in part: an empty identifier stands for anything.
    bool Matches(const MediaType& wanted) const
    {
        const auto meets = [](const Guid& mine, const Guid& asked) { return asked == Guid {} || mine == asked; };
        return meets(major, wanted.major) && meets(subtype, wanted.subtype) && meets(formatType, wanted.formatType)
            && (wanted.format.isEmpty() || format == wanted.format);
    }

    bool operator==(const MediaType&) const = default;

private:
    template <class Block> bool Fits() const
    {
        return formatType == Block::formatId && size_t(format.size()) >= sizeof(Block);
    }
};
