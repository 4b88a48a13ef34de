// MP4, 3GP and QuickTime files whose header lists all their samples.
#pragma once

#include "demux/DemuxContext.h"
#include "platform/graph/Roles.h"

std::unique_ptr<TDemuxParser> ProbeMovParser(TDemuxContext& context);

struct SongEnds;
SongEnds EndsOfMovSong(std::shared_ptr<IAsyncReader> reader); // for the machine's splitter, which also shows covers
