// Matroska files. WebM is left to the machine.
#pragma once

#include "demux/DemuxContext.h"
#include "platform/graph/Roles.h"

std::unique_ptr<TDemuxParser> ProbeMkvParser(TDemuxContext& context);

struct MatroskaNames;
MatroskaNames NamesOfMkv(std::shared_ptr<IAsyncReader> reader); // for the machine's splitter
