// demux/avi/AviHeaders.h
// What an AVI file says about its streams, and where their chunks are. After the published "AVI RIFF File Reference"
// and "OpenDML AVI File Format Extensions" 1.02.
#pragma once

#include "demux/SampleIndex.h"

struct TAviStream {
    uint32_t Type = 0;            // "vids", "auds", ...
    uint32_t Scale = 0, Rate = 0; // a unit lasts Scale / Rate seconds
    uint32_t Start = 0;
    uint32_t SampleSize = 0; // bytes of a unit; 0: they differ
    QByteArray Format;
    QString Name;
    int AspectX = 0, AspectY = 0;

    std::vector<int64_t> StandardIndexes; // their places, from its super index
    std::vector<TIndexedSample> Entries;  // at the heads of its chunks; in the order of time, but without times
};

constexpr int64_t aviChunkHeadSize = 8;

// With their entries. Throws EHandOver, also where no index covers the whole file.
std::vector<TAviStream> AviParseHeaders(TByteReader& stream, bool isAmv);

constexpr size_t noAviStream = 100;
size_t AviStreamNumber(uint32_t chunkId); // its first two characters, where they are digits
