// engine/StreamFacts.h
// What the streams of a graph are, from the types on their way to the renderers.
#pragma once

#include "engine/Player.h"

class Filter;
class FilterGraph;

// The types of that kind from the renderer upwards: as it is played first, as it is stored last.
std::vector<MediaType> TypesUpwards(Filter& renderer, const Guid& major);

// Fills what belongs to the streams: picture, sound and their formats, tracks and chapters.
void ReadStreamFacts(const FilterGraph& graph, TNowPlaying& now);
