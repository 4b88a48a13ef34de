// Reads through libavformat what no other parser here takes on: parts that are to play as one film.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeForeignFile(TDemuxContext& context);
