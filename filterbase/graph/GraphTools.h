// Ways about a graph: from a filter to its neighbours, and to the ones that play a part in it.
#pragma once

#include "platform/graph/FilterGraph.h"
#include "platform/graph/Roles.h"

#include <algorithm>

// Pins of one kind, FindConnectedPin<InputPin>(filter), in the filter's order. Null: there is none.
template <class Kind> Kind* GetPinByIndex(Filter& filter, size_t index)
{
    const auto pins = PinsOf<Kind>(filter);
    return index < pins.size() ? pins[index] : nullptr;
}
template <class Kind> Kind* FindPin(Filter& filter, bool isConnected)
{
    const auto pins = PinsOf<Kind>(filter);
    const auto found =
        std::find_if(pins.begin(), pins.end(), [&](const Kind* pin) { return pin->IsConnected() == isConnected; });
    return found != pins.end() ? *found : nullptr;
}
template <class Kind> Kind* FindConnectedPin(Filter& filter) { return FindPin<Kind>(filter, true); }
template <class Kind> Kind* FindUnconnectedPin(Filter& filter) { return FindPin<Kind>(filter, false); }

// Where the first input comes from, and the first output goes to. Null: that pin is free, whatever the others are.
Filter* GetUpstreamFilter(Filter& filter);
Filter* GetDownstreamFilter(Filter& filter);

// All that play a role, and the first, in the order in which the filters joined.
template <class Role> std::vector<std::shared_ptr<Role>> ListFiltersByInterface(const FilterGraph& graph)
{
    std::vector<std::shared_ptr<Role>> found;
    for (const auto& filter : graph.Filters()) {
        if (auto role = Query<Role>(filter))
            found.push_back(std::move(role));
    }
    return found;
}
template <class Role> std::shared_ptr<Role> FindFilterByInterface(const FilterGraph& graph)
{
    const auto found = ListFiltersByInterface<Role>(graph);
    return found.empty() ? nullptr : found.front();
}
std::shared_ptr<Filter> FindFilterByClassID(const FilterGraph& graph, const Guid& classId);
std::shared_ptr<Filter> FindVideoRenderer(const FilterGraph& graph);
std::shared_ptr<Filter> FindAudioRenderer(const FilterGraph& graph);
bool IsVideoRenderer(Filter& filter);

// For a person to read. A source is called after its file, and a decoder of many formats says which one it has.
struct TListedFilter {
    QString Name;
    std::shared_ptr<::Filter> Filter;
};
std::vector<TListedFilter> ListGraphFilters(const FilterGraph& graph, bool withCaptionRenderer);

// The first free output with the first free input; through other filters where that is needed, or only directly.
bool ConnectFilters(FilterGraph& graph, Filter& upstream, Filter& downstream);
bool ConnectFiltersDirect(FilterGraph& graph, Filter& upstream, Filter& downstream);

void DisconnectFilter(FilterGraph& graph, Filter& filter); // both ends of every pin; the neighbours stay
