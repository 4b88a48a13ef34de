// Where an item is, and how it is moved. For a file the graph knows; a disc or a plug-in knows it by itself.
#pragma once

#include "platform/graph/FilterGraph.h"

class ITransport {
public:
    virtual ~ITransport() = default;

    // All answer at once.
    virtual Time Position() const = 0;
    virtual Time Duration() const = 0; // 0: unknown
    virtual bool CanSeek() const = 0;
    virtual void Seek(Time position, FilterGraph::SeekTo how) = 0;
};

// After its end, while its last picture is still there.
inline bool RestsAfterEnd(const FilterGraph& graph) { return graph.GetState() == State::Stopped; }

std::unique_ptr<ITransport> TransportOfGraph(FilterGraph& graph); // the graph is complete, and outlives it
