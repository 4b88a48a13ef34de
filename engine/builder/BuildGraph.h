// From an item's name to the graph that plays it: a source, and from its outputs down to renderers.
#pragma once

#include "core/settings/SettingsStore.h"
#include "engine/builder/GraphItem.h"
#include "engine/builder/UnrenderedPin.h"
#include "filterbase/FilterContext.h"
#include "platform/graph/FilterGraph.h"

class TCustomGraphBuilder;

struct TBuiltGraph {
    Result Outcome = E_FAIL;
    QStringList Tried; // the filters, in their order
    std::vector<TUnrenderedPin> Unrendered;
    QString Container; // what the file is called by its first bytes; empty: nothing that is known
};

// Fills an empty graph. It may take as long as files and servers do; FilterGraph::Interrupt frees it.
// `soundFiles`: more sound, which goes into the same graph. `soundExtensions`: of files that are such sound where
// they lie beside the item and are named after it, if the person wants it so.
TBuiltGraph BuildGraph(FilterGraph& graph, TGraphItem item, const TFilterContext& context, QStringList soundFiles = {},
    const QStringList& soundExtensions = {});

// For an opener that brings its own source: a builder with all that suits the item, which the graph connects through.
std::shared_ptr<TCustomGraphBuilder> MakeGraphBuilder(
    FilterGraph& graph, const TGraphItem& item, const TFilterContext& context);
