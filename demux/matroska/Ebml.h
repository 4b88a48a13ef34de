// The elements that a Matroska file is made of: an identifier, a size, and a value or further elements.
// https://www.rfc-editor.org/rfc/rfc8794
#pragma once

#include "core/streams/ByteReader.h"

#include <optional>

// https://www.rfc-editor.org/rfc/rfc9559 section 5.1: the top of the file, and the children of its segment.
constexpr uint32_t ebmlHeaderId = 0x1A45DFA3, segmentId = 0x18538067;
constexpr uint32_t seekHeadId = 0x114D9B74, infoId = 0x1549A966, tracksId = 0x1654AE6B, cuesId = 0x1C53BB6B,
                   chaptersId = 0x1043A770, attachmentsId = 0x1941A469, tagsId = 0x1254C367, clusterId = 0x1F43B675;
constexpr uint32_t voidId = 0xEC, crcId = 0xBF; // may stand anywhere

// A number of 1 to 8 bytes whose first bits tell its length. Nothing where they don't, or the data ends.
std::optional<int64_t> ReadEbmlNumber(TByteReader& reader);
std::optional<int64_t> ReadSignedEbmlNumber(TByteReader& reader);

struct TElementHead {
    uint32_t Id = 0;
    int64_t Start = 0;        // of its value
    int64_t Size = 0;         // 0 where it isn't known
    bool IsOpenEnded = false; // its writer didn't know the size

    int64_t End() const { return Start + Size; }
};
std::optional<TElementHead> ReadElementHead(TByteReader& reader);

// An element in memory.
class TElement {
public:
    TElement(uint32_t id, QByteArrayView value)
        : id(id)
        , value(value)
    {
    }

    uint32_t Id() const { return id; }

    int64_t Number() const; // unsigned; the largest are cut to what fits
    int Count() const;      // the same, for what is small
    int64_t SignedNumber() const;
    double Float() const; // 0 in place of what isn't finite
    QByteArray Text() const;
    QByteArrayView Bytes() const { return value; }

    // Takes its first child off. One that is damaged ends them; one that is too long is cut.
    std::optional<TElement> Next();

private:
    uint32_t id;
    QByteArrayView value;
};
