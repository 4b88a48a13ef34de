// platform/graph/MediaType.h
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
        const bool fits = formatType == Block::formatId && size_t(format.size()) >= sizeof(Block);
        return fits ? reinterpret_cast<const Block*>(format.constData()) : nullptr;
    }

    bool operator==(const MediaType&) const = default;
};
