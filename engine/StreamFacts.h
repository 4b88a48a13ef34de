// engine/StreamFacts.h
// What the streams of a graph are, from the types on their way to the renderers.
#pragma once

#include "app/Player.h"

class FilterGraph;

// Fills what belongs to the streams: picture, sound and their formats.
void ReadStreamFacts(const FilterGraph& graph, TNowPlaying& now);
