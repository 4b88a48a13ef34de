// Ogg with Vorbis, Theora, Speex and FLAC, and OGM with any codec. Its libraries are bound when a file is opened.
#pragma once

#include "demux/DemuxContext.h"

std::unique_ptr<TDemuxParser> ProbeOggParser(TDemuxContext& context);
