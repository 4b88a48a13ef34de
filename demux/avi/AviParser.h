// demux/avi/AviParser.h
// AVI files that have an index, and AMV, the form of it that small players use.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeAviParser(TDemuxContext& context);
std::unique_ptr<TDemuxParser> ProbeAmvParser(TDemuxContext& context);
