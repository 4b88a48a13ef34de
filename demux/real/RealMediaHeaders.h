// All that a RealMedia file says about itself outside its packets.
#pragma once

#include "demux/DemuxContext.h"

#include <set>

constexpr int dataHeaderSize = 18;

struct TRmIndexEntry {
    uint32_t Stamp = 0; // milliseconds
    uint32_t Position = 0;
};

struct TRmHeaders {
    Time Duration = 0;
    int64_t DataPosition = 0, IndexPosition = 0; // of those chunks
    std::set<int> Streams;                       // also those without a track
    std::set<int> Interleaved;                   // sound that can only be entered at a key packet
    std::map<int, int64_t> DataOfStream;         // in a file with several rates, each has a chunk of its own
};

// Adds the tracks to the context, and chooses those with the highest rates. Throws EHandOver.
TRmHeaders ReadRmHeaders(TDemuxContext& context);

// The key packets of one stream, ascending. Empty: the file has no sound index.
std::vector<TRmIndexEntry> RmLoadIndex(TByteReader& stream, int64_t position, int number);
