// The Advanced Systems Format: ".wmv", ".wma", ".asf" and ".dvr-ms".
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeAsfParser(TDemuxContext& context);
