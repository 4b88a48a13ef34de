// demux/matroska/MkvParser.h
// Matroska files. WebM is left to the machine.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeMkvParser(TDemuxContext& context);
