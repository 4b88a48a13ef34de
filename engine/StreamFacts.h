// What the streams of a graph are, from the types on their way to the renderers.
#pragma once

#include "engine/Player.h"

class Filter;
class FilterGraph;

struct TChainStep {
    std::shared_ptr<Filter> Taker;
    MediaType Input;
};

// The way of a stream of that kind from the renderer upwards: as it is played first, as it is stored last.
std::vector<TChainStep> ChainUpwards(Filter& renderer, const Guid& major);
std::vector<MediaType> TypesUpwards(Filter& renderer, const Guid& major);

// Fills what belongs to the streams: picture, sound and their formats, tracks and chapters.
void ReadStreamFacts(const FilterGraph& graph, TNowPlaying& now);
