// Flash Video with Sorenson or VP6 pictures, and PCM, ADPCM, MP3 or Nellymoser sound.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeFlvParser(TDemuxContext& context);
