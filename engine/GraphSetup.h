// From an item's name to the graph that plays it. A person's lists say which sources open which items; see
// TEngineOptions.
#pragma once

#include "engine/UrlKind.h"
#include "engine/builder/BuildGraph.h"

struct TGraphTask {
    QString FileName; // a file or an address
    TUrlKind Address; // what the server said
    TFilterContext Context;
    QStringList SoundFiles = {};   // they play along
    QStringList LaterEntries = {}; // of the playlist; they may be further parts
};

// Fills an empty graph, down to renderers. It may take as long as files and servers do, so a worker calls it;
// FilterGraph::Interrupt frees it.
TBuiltGraph SetUpGraph(FilterGraph& graph, const TGraphTask& task);
