// Speech in the storage format of RFC 4867, section 5: narrow band and wide band, one channel.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> InstallAmrParser(TDemuxContext& context);
