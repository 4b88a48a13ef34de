// engine/StreamFacts.h
// What the streams of a graph are, from the types on their way to the renderers.
#pragma once

#include "engine/Player.h"

class FilterGraph;

// Fills what belongs to the streams: picture, sound and their formats, tracks and chapters.
void ReadStreamFacts(const FilterGraph& graph, TNowPlaying& now);
