// tests/sources/engines/SoundOf.h
// A source alone with somebody who keeps all of its samples.
#pragma once

#include "filterbase/BuiltInFilters.h"
#include "platform/filters/MachineFilters.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "sources/OwnSources.h"
#include "tests/Media.h"

// Keeps all samples, as fast as they come.
class TListener : public RendererFilter {
public:
    QByteArray Heard;
    MediaType Type;
    std::optional<Time> First, Last;

private:
    bool AcceptsInput(const MediaType& type) const override { return type.major == MEDIATYPE_Audio; }
    Result Receive(SampleRef sample) override
    {
        const auto bytes = sample->Data();
        Heard.append(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
        Type = *sample->type;
        First = First ? First : sample->start;
        Last = sample->stop;
        SetReady();
        return S_OK;
    }
};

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

    QByteArray From(Time start)
    {
        (void)Graph.Stop();
        Graph.Settle();
        Listener->Heard.clear();
        Listener->First.reset();
        if (start)
            (void)Graph.Seek(start);
        (void)Graph.Run();
        for (int i = 0; i < 10000; i++) {
            while (const auto event = Graph.NextEvent()) {
                if (event->code == EC_COMPLETE)
                    return Listener->Heard;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        ADD_FAILURE() << "it doesn't end";
        return {};
    }

    FilterGraph Graph;
    std::shared_ptr<Filter> Source;
    std::shared_ptr<TListener> Listener;
    Result Opened = E_FAIL;
};
