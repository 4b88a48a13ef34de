// A source alone with somebody who keeps all of its samples.
#pragma once

#include "filterbase/BuiltInFilters.h"
#include "platform/filters/MachineFilters.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "sources/OwnSources.h"
#include "tests/GraphEvents.h"
#include "tests/Media.h"

// Keeps all samples, as fast as they come.
class TListener : public RendererFilter {
public:
    QByteArray Heard;
    MediaType Type;
    // First stays with the earliest sample since it was reset, while Last moves on with each one.
    std::optional<Time> First, Last;

private:
    bool AcceptsInput(const MediaType& type) const override { return type.major == MEDIATYPE_Audio; }
    Result Receive(SampleRef sample) override
    {
        const auto bytes = sample->Data();
        Heard.append(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
        // Replaced with each sample, so after a run it tells the format at the end. A sample has
        // to carry its type.
        Type = *sample->type;
        First = First ? First : sample->start;
        Last = sample->stop;
        SetReady();
        return S_OK;
    }
};

// Builds the graph in the constructor, registering the filters before one is created. Opened holds
// the first failure, of loading or of connecting, and has to be checked before From is used.
struct TSoundOf {
    explicit TSoundOf(const Guid& source, const QString& file)
        : Listener(std::make_shared<TListener>())
    {
        RegisterMachineFilters();
        RegisterEngineSources();
        Source = CreateBuiltInFilter({ source });
        (void)Graph.Add(Source, "Source");
        (void)Graph.Add(Listener, "Sound");
        Opened = Query<IFileSourceFilter>(Source)->Load(file);
        if (Opened == S_OK)
            Opened = Graph.ConnectDirect(*OutputsOf(*Source).front(), *InputsOf(*Listener).front());
    }

    // Plays to the end and returns what was heard. The graph is stopped and settled before the
    // listener is cleared, or late samples of the last run could get in.
    QByteArray From(Time start)
    {
        (void)Graph.Stop();
        Graph.Settle();
        Listener->Heard.clear();
        Listener->First.reset();
        // Zero makes no seek, so the tests ask for it first, on a new graph.
        if (start)
            (void)Graph.Seek(start);
        EXPECT_TRUE(PlayToEnd(Graph));
        return Listener->Heard;
    }

    FilterGraph Graph;
    std::shared_ptr<Filter> Source;
    std::shared_ptr<TListener> Listener;
    Result Opened = E_FAIL;
};
