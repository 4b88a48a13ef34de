// demux/mp4/MovParser.h
// MP4, 3GP and QuickTime files whose header lists all their samples.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeMovParser(TDemuxContext& context);
