// Puts filters before a renderer of a stopped graph, and takes them out again.
#pragma once

#include "platform/graph/FilterGraph.h"

struct TFilterContext;

using TMakeTransform = std::function<std::shared_ptr<Filter>(const TFilterContext&)>; // may answer null

OutputPin* Above(Filter& filter); // what feeds its first input; null: nothing

// Takes the filters of those names, which an earlier set-up has put before a filter, out again, and leaves it
// unconnected. What fed the first of them.
OutputPin* Bypass(FilterGraph& graph, Filter& filter, std::initializer_list<const char*> names);

bool Connect(FilterGraph& graph, OutputPin& from, Filter& to); // through others where it must

// `transform` may be null, or refuse: then the two are connected without it. True: it stands between them.
bool ConnectThrough(
    FilterGraph& graph, OutputPin& from, const std::shared_ptr<Filter>& transform, const QString& name, Filter& to);

// A graph that was stopped for rewiring goes on as it was before, unless somebody has commanded it meanwhile.
void Resume(FilterGraph& graph, State before);
