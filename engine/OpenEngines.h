// A person's lists say which sources open which items; see TEngineOptions.
#pragma once

#include "engine/GraphSetup.h"

// SetUpGraph, unless the item is in the list of another engine. For a worker too.
TBuiltGraph OpenWithEngines(FilterGraph& graph, const TGraphTask& task);
