// A parser's tracks as the media types in which a pin offers them, best first.
#pragma once

#include "demux/DemuxTracks.h"

#include <vector>

std::vector<MediaType> TypesOf(const TDemuxVideoTrack& track);
std::vector<MediaType> TypesOf(const TDemuxAudioTrack& track);
std::vector<MediaType> TypesOf(const TDemuxSubtitleTrack& track);
