#include "engine/Transport.h"

#include "filterbase/graph/GraphTools.h"

namespace {

class TGraphTransport : public ITransport {
public:
    explicit TGraphTransport(FilterGraph& graph)
        : graph(graph)
    {
        const auto seeker = FindFilterByInterface<IMediaSeeking>(graph);
        canSeek = seeker && seeker->Capabilities() & AM_SEEKING_CanSeekAbsolute;
    }

    Time Position() const override { return graph.Position(); }
    Time Duration() const override { return graph.Duration(); }
    bool CanSeek() const override { return canSeek; }
    void Seek(Time position, FilterGraph::SeekTo how) override { (void)graph.Seek(position, how); }

private:
    FilterGraph& graph;
    bool canSeek = false;
};

} // namespace

std::unique_ptr<ITransport> TransportOfGraph(FilterGraph& graph) { return std::make_unique<TGraphTransport>(graph); }
