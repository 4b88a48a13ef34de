// Building: which filters there are, and how they are connected.
#include "platform/graph/FilterGraph.h"
#include "platform/graph/FilterTable.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

// `filter` or something above it owns `wanted`.
bool LiesAbove(const Filter& wanted, Filter& filter, int depth = 0)
{
    if (&wanted == &filter)
        return true;
    for (InputPin* input : InputsOf(filter)) {
        OutputPin* peer = input->Peer();
        if (peer && depth < 100 && LiesAbove(wanted, peer->filter, depth + 1))
            return true;
    }
    return false;
}

} // namespace

Result FilterGraph::Add(const std::shared_ptr<Filter>& filter, const QString& name)
{
    std::lock_guard building(structure);
    if (!filter)
        return E_POINTER;
    if (filter->graph)
        return filter->graph == this ? S_FALSE : E_FAIL;
    filter->name = name;
    filter->graph = this;
    {
        std::lock_guard hold(listLock);
        filters.push_back(filter);
        const auto note = [&]<class Role>(std::vector<std::shared_ptr<Role>>& list) {
            if (auto player = std::dynamic_pointer_cast<Role>(filter))
                list.push_back(std::move(player));
        };
        note(renderers);
        note(interruptibles);
        note(sources);
    }
    filter->JoinedGraph();
    return S_OK;
}

Result FilterGraph::Remove(const std::shared_ptr<Filter>& filter)
{
    std::lock_guard building(structure);
    if (!filter || filter->graph != this)
        return VFW_E_NOT_IN_GRAPH;
    const auto pins = filter->Pins();
    const auto isPlaying = [](const Pin* pin) {
        return pin->IsConnected() && pin->ConnectedTo()->filter.GetState() != State::Stopped;
    };
    if (std::any_of(pins.begin(), pins.end(), isPlaying))
        return VFW_E_NOT_STOPPED; // what plays would go on with a filter that is gone
    (void)filter->Stop();
    for (Pin* pin : filter->Pins())
        (void)Disconnect(*pin);
    {
        std::lock_guard hold(listLock);
        std::erase(filters, filter);
        std::erase(renderers, std::dynamic_pointer_cast<IRenderer>(filter));
        std::erase(interruptibles, std::dynamic_pointer_cast<IInterruptible>(filter));
        std::erase(sources, std::dynamic_pointer_cast<IBuffering>(filter));
    }
    filter->graph = nullptr;
    filter->JoinedGraph();
    return S_OK;
}

std::vector<std::shared_ptr<Filter>> FilterGraph::Filters() const
{
    std::lock_guard hold(listLock);
    return filters;
}

std::shared_ptr<Filter> FilterGraph::FindByName(const QString& name) const
{
    for (const auto& filter : Filters()) {
        if (filter->Name() == name)
            return filter;
    }
    return nullptr;
}

// The order in which states change: a filter comes after all that it delivers to.
std::vector<Filter*> FilterGraph::FromRenderersUp() const
{
    std::vector<Filter*> order;
    std::function<void(Filter&)> visit = [&](Filter& filter) {
        if (std::find(order.begin(), order.end(), &filter) != order.end())
            return;
        for (OutputPin* output : OutputsOf(filter)) {
            if (InputPin* peer = output->Peer())
                visit(peer->filter);
        }
        order.push_back(&filter);
    };
    for (const auto& filter : Filters())
        visit(*filter);
    return order;
}

std::vector<std::shared_ptr<IMediaSeeking>> FilterGraph::Seekers() const
{
    std::vector<std::shared_ptr<IMediaSeeking>> seekers;
    for (const auto& filter : Filters()) {
        const auto outputs = OutputsOf(*filter);
        const bool isLast =
            std::none_of(outputs.begin(), outputs.end(), [](const OutputPin* pin) { return pin->IsConnected(); });
        auto seeker = isLast ? Query<IMediaSeeking>(filter) : nullptr;
        if (seeker && std::find(seekers.begin(), seekers.end(), seeker) == seekers.end())
            seekers.push_back(std::move(seeker));
    }
    return seekers;
}

Time FilterGraph::AskDuration() const
{
    Time longest = 0;
    for (const auto& seeker : Seekers()) {
        Time duration = 0;
        if (seeker->GetDuration(duration) == S_OK)
            longest = std::max(longest, duration);
    }
    return longest;
}

Result FilterGraph::Wire(OutputPin& from, InputPin& to, const MediaType& type)
{
    from.peer = &to;
    to.peer = &from;
    const auto connect = [&] {
        for (Pin* pin : { static_cast<Pin*>(&from), static_cast<Pin*>(&to) }) {
            if (const Result result = pin->SetType(type); Failed(result))
                return result;
        }
        from.pool = from.DecideAllocator(to.OwnAllocator());
        if (!from.pool)
            return VFW_E_NO_ALLOCATOR;
        if (const Result result = to.SetAllocator(from.pool, false); Failed(result))
            return result;
        const Result result = to.Connected();
        return Succeeded(result) ? from.Connected() : result;
    };
    const Result result = connect();
    if (Failed(result))
        (void)Disconnect(from);
    return result;
}

Result FilterGraph::ConnectDirect(OutputPin& from, InputPin& to, const MediaType* wanted)
{
    std::lock_guard building(structure);
    if (from.IsConnected() || to.IsConnected())
        return VFW_E_ALREADY_CONNECTED;
    if (from.filter.graph != this || to.filter.graph != this)
        return VFW_E_NOT_IN_GRAPH;
    if (from.filter.GetState() != State::Stopped || to.filter.GetState() != State::Stopped)
        return VFW_E_NOT_STOPPED;
    if (LiesAbove(to.filter, from.filter))
        return VFW_E_CIRCULAR_GRAPH;
    for (const Result refusal : { to.CheckConnect(from), from.CheckConnect(to) }) {
        if (Failed(refusal))
            return refusal;
    }

    std::vector<MediaType> types;
    if (wanted && (!wanted->format.isEmpty() || wanted->formatType == FORMAT_None))
        types.push_back(*wanted);
    for (const Pin* pin : { static_cast<Pin*>(&from), static_cast<Pin*>(&to) }) {
        for (auto& type : pin->Types()) {
            if (!wanted || type.Matches(*wanted))
                types.push_back(std::move(type));
        }
    }
    Result last = VFW_E_NO_ACCEPTABLE_TYPES;
    for (const auto& type : types) {
        if (!from.Accepts(type) || !to.Accepts(type))
            continue;
        last = Wire(from, to, type);
        if (Succeeded(last))
            return last;
    }
    return last;
}

Result FilterGraph::Disconnect(Pin& pin)
{
    std::lock_guard building(structure);
    Pin* other = pin.peer;
    if (!other)
        return S_FALSE;
    if (pin.filter.GetState() != State::Stopped || other->filter.GetState() != State::Stopped)
        return VFW_E_NOT_STOPPED;
    // The upper side first: what it still holds of the lower one must go before that does.
    Pin& output = pin.IsOutput() ? pin : *other;
    Pin& input = pin.IsOutput() ? *other : pin;
    const struct Severs { // also when a pin throws
        ~Severs()
        {
            Output.peer = nullptr;
            Input.peer = nullptr;
            Output.pool.reset();
            Input.pool.reset();
        }
        OutputPin& Output;
        InputPin& Input;
    } severs { static_cast<OutputPin&>(output), static_cast<InputPin&>(input) };
    output.Disconnected();
    input.Disconnected();
    return S_OK;
}

void FilterGraph::SetConnector(std::shared_ptr<Connector> newConnector)
{
    std::lock_guard building(structure);
    connector = newConnector ? std::move(newConnector) : PlainConnector();
}

Result FilterGraph::Connect(OutputPin& from, InputPin& to)
{
    std::lock_guard building(structure);
    const auto used = connector; // stays while it is replaced
    return used->Connect(*this, from, &to);
}

Result FilterGraph::Render(OutputPin& from)
{
    std::lock_guard building(structure);
    const auto used = connector;
    return used->Connect(*this, from, nullptr);
}

Result FilterGraph::RenderOutputs(Filter& filter)
{
    int tried = 0;
    int rendered = 0;
    for (OutputPin* output : OutputsOf(filter)) {
        if (output->IsConnected() || output->name.startsWith(u'~'))
            continue;
        tried++;
        rendered += Succeeded(Render(*output));
    }
    if (rendered == tried)
        return S_OK;
    return rendered ? VFW_S_PARTIAL_RENDER : VFW_E_CANNOT_RENDER;
}

// ---- the plain connector --------------------------------------------------------------------------

namespace {

class TableConnector : public Connector {
public:
    Result Connect(FilterGraph& graph, OutputPin& from, InputPin* to) override
    {
        if (from.IsConnected() || (to && to->IsConnected()))
            return VFW_E_ALREADY_CONNECTED;
        if (to && Succeeded(graph.ConnectDirect(from, *to)))
            return S_OK;
        if (depth >= longestChain)
            return VFW_E_CANNOT_CONNECT;
        depth++;
        const bool isDone = ThroughPresent(graph, from, to) || ThroughTable(graph, from, to);
        depth--;
        return isDone ? S_OK : to ? VFW_E_CANNOT_CONNECT : VFW_E_CANNOT_RENDER;
    }

private:
    static constexpr int longestChain = 6;
    int depth = 0; // the graph lets one thread build at a time

    bool ThroughPresent(FilterGraph& graph, OutputPin& from, InputPin* to)
    {
        for (const auto& filter : graph.Filters()) {
            if (filter.get() != &from.filter && (!to || filter.get() != &to->filter)
                && Through(graph, from, *filter, to))
                return true;
        }
        return false;
    }

    bool ThroughTable(FilterGraph& graph, OutputPin& from, InputPin* to)
    {
        for (const auto* row : FilterTable::Machine().Matching(PairsOf(from))) {
            if ((to && row->isRenderer) || row->classId == from.filter.ClassId())
                continue;
            const auto filter = row->create();
            if (!filter)
                continue;
            const auto before = graph.Filters();
            (void)graph.Add(filter, row->name);
            if (Through(graph, from, *filter, to))
                return true;
            for (const auto& added : graph.Filters()) {
                if (std::find(before.begin(), before.end(), added) == before.end())
                    (void)graph.Remove(added);
            }
        }
        return false;
    }

    // Into the first free input that takes it, and on from the free outputs.
    bool Through(FilterGraph& graph, OutputPin& from, Filter& filter, InputPin* to)
    {
        for (InputPin* input : InputsOf(filter)) {
            if (input->IsConnected() || Failed(graph.ConnectDirect(from, *input)))
                continue;
            const auto outputs = OutputsOf(filter);
            const bool isEnd = outputs.empty() && !to;
            if (isEnd || std::any_of(outputs.begin(), outputs.end(), [&](OutputPin* output) {
                    return !output->IsConnected() && Succeeded(Connect(graph, *output, to));
                }))
                return true;
            (void)graph.Disconnect(from);
        }
        return false;
    }
};

} // namespace

std::shared_ptr<Connector> PlainConnector() { return std::make_shared<TableConnector>(); }
