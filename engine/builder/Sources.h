// Which filter reads an item.
#pragma once

#include "engine/builder/CustomGraphBuilder.h"
#include "engine/builder/GraphItem.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/UserFilters.h"

struct TSource {
    std::shared_ptr<Filter> Reader; // in the graph, with the item open; null: there is none
    Result Outcome = VFW_E_NOT_FOUND;
    bool IsLast = false; // when what it reads can't be played, no other will do better
};

// The first that opens it. Splitters that suit what it delivers are offered to the builder on the way.
// `filters`: those that the person has named.
TSource ChooseSource(FilterGraph& graph, TCustomGraphBuilder& builder, const TGraphItem& item,
    const TGraphOptions& options, const std::vector<TUserFilter>& filters);

// The machine's reader, which takes every file and address.
TSource SystemSource(FilterGraph& graph, TCustomGraphBuilder& builder, const QString& fileName);

bool HasOggVideo(const QString& fileName); // of a file. It reads the headers

// It joins the graph before it opens anything, so that who gives up waiting can free it. `filter` may be null.
TSource OpenSource(FilterGraph& graph, TCustomGraphBuilder& builder, const std::shared_ptr<Filter>& filter,
    const QString& name, const QString& fileName);
