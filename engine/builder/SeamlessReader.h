// The source that plays a film's numbered parts as one.
#pragma once

#include "engine/builder/Sources.h"

// No reader: the file is left to other sources.
TSource TrySeamlessReader(FilterGraph& graph, TCustomGraphBuilder& builder, const TGraphItem& item);
