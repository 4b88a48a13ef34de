// platform/graph/FilterGraph.h
// Owns the filters of one item, wires them, and plays them against one clock.
#pragma once

#include "platform/graph/Filter.h"

#include <functional>
#include <optional>

// How an output finds its way to a renderer. The graph starts with a plain one: connect directly,
// else through a filter that is in the graph, else through the table of filters.
class Connector {
public:
    virtual ~Connector() = default;
    virtual Result Connect(FilterGraph& graph, OutputPin& from, InputPin* to) = 0;
};

struct GraphEvent {
    int code = 0;
    int64_t first = 0;
    int64_t second = 0;
};

class FilterGraph {
public:
    // Building: one thread at a time.
    void Add(std::shared_ptr<Filter> filter, QString name);
    void Remove(const std::shared_ptr<Filter>& filter);
    std::vector<std::shared_ptr<Filter>> Filters() const;
    Result ConnectDirect(OutputPin& from, InputPin& to, const MediaType* type = nullptr);
    Result Connect(OutputPin& from, InputPin& to); // through others where it must
    Result Render(OutputPin& from);                // down to a renderer
    void Disconnect(Pin& pin);
    void SetConnector(std::shared_ptr<Connector> connector);

    // Playing. None of these waits for a graph that is being built.
    Result Run();
    Result Pause();
    Result Stop();
    State GetState() const;
    Time Position() const; // at the natural end: the duration
    Time Duration() const;
    enum class SeekTo { Exactly, KeyFrame };
    Result Seek(Time position, SeekTo how = SeekTo::Exactly);
    Result SetRate(double rate);

    // For filters, from any thread. A filter never commands the graph while it delivers: it hands
    // the command over here, and the graph's own thread carries it out.
    void Later(std::function<void(FilterGraph&)> command);
    void Notify(GraphEvent event);

    // For the owner: `wake` is called from any thread when an event waits.
    void OnEvent(std::function<void()> wake);
    std::optional<GraphEvent> NextEvent();
};
