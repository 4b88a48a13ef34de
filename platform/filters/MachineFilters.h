// The filters that this machine has by itself. They play every format that FFmpeg reads.
#pragma once

#include "platform/graph/FilterGraph.h"

void RegisterMachineFilters(); // once, before any graph is built

// Reader, splitter, and the first picture and the first sound track down to renderers. What the machine's filters
// make of a file when nobody chooses others. VFW_S_PARTIAL_RENDER: one of the two can't be played.
Result RenderFile(FilterGraph& graph, const QString& fileName);
