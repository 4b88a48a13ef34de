// RealMedia, and the plain RealAudio files that came before it.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeRealMediaParser(TDemuxContext& context);
std::unique_ptr<TDemuxParser> ProbeRealAudioParser(TDemuxContext& context);
