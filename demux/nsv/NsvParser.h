// NSV: frames that hold one picture and the sound that goes with it. A station's header may stand before them.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeNsvParser(TDemuxContext& context);
