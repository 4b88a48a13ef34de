// Files that are one stream of sound, with tags before and behind it.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> InstallMP3Parser(TDemuxContext& context); // MPEG audio of any layer; also wave files
std::unique_ptr<TDemuxParser> InstallAACParser(TDemuxContext& context); // ADTS

std::unique_ptr<TDemuxParser> MakeWaveParser(TDemuxContext& context, int64_t firstChunk);
