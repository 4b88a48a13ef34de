// What an AVI file says about its streams. After the published "AVI RIFF File Reference" and "OpenDML AVI File Format
// Extensions" 1.02.
#pragma once

#include "demux/SampleIndex.h"

constexpr int64_t aviChunkHeadSize = 8;

struct TAviStream {
    int64_t HeaderAt = 0;           // the place of the fields of "strh"
    uint32_t Type = 0, Handler = 0; // "vids", "auds", ...
    uint32_t Scale = 0, Rate = 0;   // a unit lasts Scale / Rate seconds
    uint32_t Start = 0, Length = 0; // in units
    uint32_t SampleSize = 0;        // bytes of a unit; 0: they differ
    QByteArray Format;
    QString Name;
    int AspectX = 0, AspectY = 0;

    std::vector<int64_t> StandardIndexes; // their places, from its super index
    std::vector<TIndexedSample> Entries;  // at the heads of its chunks; in the order of time, but without times
};

struct TAviHeaders {
    bool IsAmv = false;
    int64_t MainHeaderAt = 0;
    QByteArray MainHeader;
    std::vector<TAviStream> Streams;
    int64_t DataStart = 0, DataEnd = 0; // of the first list of chunks
    int64_t FirstPartEnd = 0;
};

// Without entries. Throws EHandOver.
TAviHeaders AviReadHeaders(TByteReader& file, bool isAmv);

constexpr size_t noAviStream = 100;
size_t AviStreamNumber(uint32_t chunkId); // its first two characters, where they are digits
