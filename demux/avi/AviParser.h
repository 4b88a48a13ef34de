// AVI files, and AMV, the form of them that small players use.
#pragma once

#include "demux/DemuxContext.h"

#include <atomic>

std::unique_ptr<TDemuxParser> ProbeAviParser(TDemuxContext& context); // with a whole index

// Also without an index, cut short, damaged, or still being written. It plays at once; where the source allows it, a
// thread finds the chunks ahead of the film.
std::unique_ptr<TDemuxParser> ProbeAviInAnyState(TDemuxContext& context);
inline std::atomic<bool> aviIsScannedAhead { true }; // holds for the files that are opened from now on

std::unique_ptr<TDemuxParser> ProbeAmvParser(TDemuxContext& context);
