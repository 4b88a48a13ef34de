/*
 * Finds filters in a graph and next to each other, connects and disconnects them, and names them
 * for display. Small templates do the walking, and the public functions give them a kind of pin, a
 * test or a way to connect. A search returns the first match in the graph's order, or null.
 * Neighbours come back as plain pointers, which don't keep a filter alive, while searches and
 * lists share ownership.
 */
#include "filterbase/graph/GraphTools.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/filters/SoundDecoder.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

namespace {

template <class Matches> std::shared_ptr<Filter> FindFilter(const FilterGraph& graph, Matches matches)
{
    for (const auto& filter : graph.Filters()) {
        if (matches(*filter))
            return filter;
    }
    return nullptr;
}

template <class Kind> Filter* Neighbour(Filter& filter)
{
    // A filter without any pin of this kind gives null too, like one whose first pin is free.
    const Kind* first = GetPinByIndex<Kind>(filter, 0);
    Pin* peer = first ? first->ConnectedTo() : nullptr;
    return peer ? &peer->filter : nullptr;
}

template <class Connect> bool ConnectFree(Filter& upstream, Filter& downstream, Connect connect)
{
    OutputPin* output = FindUnconnectedPin<OutputPin>(upstream);
    InputPin* input = FindUnconnectedPin<InputPin>(downstream);
    // Unless both have a free pin, nothing is tried. Only S_OK counts, so any other success code
    // is reported as a failure.
    return output && input && connect(*output, *input) == S_OK;
}

QString ListedName(Filter& filter)
{
    if (Query<IFileSourceFilter>(&filter))
        return NameInFolder(filter.Name());
    const InputPin* input = FindConnectedPin<InputPin>(filter);
    // A decoder that isn't connected has no type to show and falls through to its plain name.
    if (input && filter.ClassId() == CLSID_MachinePictureDecoder) {
        // Held in a variable, so that the type outlives the pointer taken from it.
        const MediaType type = input->Type();
        if (const auto* bitmap = BitmapOf(type))
            return filter.Name() + "(" + BitmapCompressionName(bitmap->biCompression) + ")";
    }
    if (input && filter.ClassId() == CLSID_MachineSoundDecoder) {
        const MediaType type = input->Type();
        // A tag of 0x55 is shown as (0x00000055).
        if (const auto* wave = type.As<WaveFormat>())
            return filter.Name() + QString::asprintf("(0x%08X)", unsigned(wave->wFormatTag));
    }
    return filter.Name();
}

} // namespace

Filter* GetUpstreamFilter(Filter& filter) { return Neighbour<InputPin>(filter); }

Filter* GetDownstreamFilter(Filter& filter) { return Neighbour<OutputPin>(filter); }

std::shared_ptr<Filter> FindFilterByClassID(const FilterGraph& graph, const Guid& classId)
{
    return FindFilter(graph, [&](Filter& filter) { return filter.ClassId() == classId; });
}

std::shared_ptr<Filter> FindVideoRenderer(const FilterGraph& graph) { return FindFilter(graph, IsVideoRenderer); }

std::shared_ptr<Filter> FindAudioRenderer(const FilterGraph& graph)
{
    return FindFilter(graph, [](Filter& filter) { return Query<IBasicAudio>(&filter) != nullptr; });
}

// Goes by the interface and not by the class, so FindVideoRenderer accepts different renderers.
bool IsVideoRenderer(Filter& filter) { return Query<IBasicVideo>(&filter) != nullptr; }

std::vector<TListedFilter> ListGraphFilters(const FilterGraph& graph, bool withCaptionRenderer)
{
    std::vector<TListedFilter> list;
    for (const auto& filter : graph.Filters()) {
        const Guid classId = filter->ClassId();
        // The null text renderer is left out in any case, the caption renderer unless it is asked
        // for.
        if (classId == CLSID_NullTextRenderer || (classId == CLSID_CaptionRenderFilter && !withCaptionRenderer))
            continue;
        list.push_back({ ListedName(*filter), filter });
    }
    return list;
}

bool ConnectFilters(FilterGraph& graph, Filter& upstream, Filter& downstream)
{
    return ConnectFree(upstream, downstream, [&](auto& from, auto& to) { return graph.Connect(from, to); });
}

bool ConnectFiltersDirect(FilterGraph& graph, Filter& upstream, Filter& downstream)
{
    return ConnectFree(upstream, downstream, [&](auto& from, auto& to) { return graph.ConnectDirect(from, to); });
}

void DisconnectFilter(FilterGraph& graph, Filter& filter)
{
    // The result is dropped, so a pin that fails doesn't keep the others from being tried.
    for (Pin* pin : filter.Pins())
        (void)graph.Disconnect(*pin);
}
