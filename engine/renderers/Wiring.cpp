/*
 * Works on the chain of filters that ends at a given filter's first input. Bypass walks up that
 * chain, removes the filters it knows by name and hands back the pin that remains, from which
 * Connect or ConnectThrough can build the chain again.
 */
#include "engine/renderers/Wiring.h"

OutputPin* Above(Filter& filter)
{
    const auto inputs = InputsOf(filter);
    return inputs.empty() ? nullptr : inputs.front()->Peer();
}

OutputPin* Bypass(FilterGraph& graph, Filter& filter, std::initializer_list<const char*> names)
{
    const auto isNamed = [](const Filter& one, const char* name) { return one.Name().startsWith(QLatin1String(name)); };
    OutputPin* from = Above(filter);
    while (from && std::ranges::any_of(names, [&](const char* name) { return isNamed(from->filter, name); })) {
        // Keeps the filter alive while its feeder is looked up and the graph lets go of it; `from`
        // is one of its own pins.
        const auto between = std::static_pointer_cast<Filter>(from->filter.Shared());
        from = Above(*between);
        (void)graph.Remove(between);
    }
    return from;
}

bool Connect(FilterGraph& graph, OutputPin& from, Filter& to)
{
    if (from.ConnectedTo() && &from.ConnectedTo()->filter == &to)
        return true;
    const auto inputs = InputsOf(to);
    // Direct first, so that other filters come between only where the pins don't agree by
    // themselves.
    return !inputs.empty()
        && (Succeeded(graph.ConnectDirect(from, *inputs.front())) || Succeeded(graph.Connect(from, *inputs.front())));
}

bool ConnectThrough(
    FilterGraph& graph, OutputPin& from, const std::shared_ptr<Filter>& transform, const QString& name, Filter& to)
{
    if (transform) {
        (void)graph.Disconnect(from);
        (void)graph.Add(transform, name);
        const auto inputs = InputsOf(*transform);
        const auto outputs = OutputsOf(*transform);
        if (!inputs.empty() && !outputs.empty() && Succeeded(graph.ConnectDirect(from, *inputs.front()))
            && Succeeded(graph.ConnectDirect(*outputs.front(), *InputsOf(to).front())))
            return true;
        (void)graph.Remove(transform);
    }
    // `from` was disconnected for the attempt, so the plain connection has to be made here.
    Connect(graph, from, to);
    return false;
}

void Resume(FilterGraph& graph, State before)
{
    if (graph.GetState() != State::Stopped)
        return;
    if (before == State::Running)
        (void)graph.Run();
    else if (before == State::Paused)
        (void)graph.Pause();
}
