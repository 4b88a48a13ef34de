#include "engine/OpenEngines.h"

#include "core/archives/ArchiveEntry.h"
#include "engine/FileTypes.h"
#include "engine/OpeningOptions.h"
#include "engine/builder/CustomGraphBuilder.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/Sources.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"

#include <algorithm>

namespace {

struct TEngine {
    TOption<QString> TEngineOptions::*List;
    const char* Name; // of its source in the graph
    Guid Source;
};

const TEngine engines[] = {
    { &TEngineOptions::RealMediaBaseString, "VTL RealMedia Source Filter", CLSID_RealMediaSource },
    { &TEngineOptions::QuickTimeString, "VTL QuickTime Source Filter", CLSID_QTMediaSource },
    { &TEngineOptions::MPlayerString, "VTL MPlayer Source Filter", CLSID_MPlayerSplitter },
};

// An extension counts as one only at the end: "film.rarbg.mkv" is no ".RA".
bool Lists(const QString& list, const QString& name)
{
    const QString extension = ExtensionOfFile(IsWebAddress(name) ? name.section('?', 0, 0) : name);
    return std::ranges::any_of(SplitNames(list), [&](const QString& item) {
        return item.startsWith(u'.') ? extension.compare(item, Qt::CaseInsensitive) == 0
                                     : name.contains(item, Qt::CaseInsensitive);
    });
}

TBuiltGraph OpenWithEngine(FilterGraph& graph, const TGraphTask& task, const TEngine& engine)
{
    TGraphItem item { task.FileName };
    item.Container = DetectContainerOfFile(task.FileName);
    const auto builder = MakeGraphBuilder(graph, item, task.Context);
    const TSource source =
        OpenSource(graph, *builder, CreateBuiltInFilter({ engine.Source, task.Context }), engine.Name, task.FileName);
    TBuiltGraph built;
    built.Container = ContainerName(KindOf(item.Container));
    built.Outcome = source.Reader ? builder->RenderOutputs(graph, *source.Reader) : source.Outcome;
    built.Tried = builder->Tried();
    built.Unrendered = builder->UnrenderedPins();
    return built;
}

void Empty(FilterGraph& graph)
{
    for (const auto& filter : graph.Filters())
        (void)graph.Remove(filter);
}

} // namespace

TBuiltGraph OpenWithEngines(FilterGraph& graph, const TGraphTask& task)
{
    TEngineOptions lists;
    lists.Load(task.Context.Settings->OpenArea());
    const QString nsv = task.Context.Options<TGraphOptions>().UseNSVSource ? " .NSV" : "";
    // Only the usual filters join more sound and further parts, and reach into archives.
    const bool isAlone = task.SoundFiles.isEmpty() && task.Context.JoinedParts.isEmpty() && !IsInArchive(task.FileName);
    const bool isUsual = !isAlone || Lists(lists.DirectShowBaseString + nsv, task.FileName);

    const TEngine* const usual = nullptr;
    std::vector<const TEngine*> ways;
    if (isUsual)
        ways.push_back(usual);
    for (const TEngine& engine : engines) {
        if (isAlone && Lists(lists.*engine.List, task.FileName))
            ways.push_back(&engine);
    }
    if (!isUsual)
        ways.push_back(usual);

    TBuiltGraph failure;
    for (const TEngine* way : ways) {
        Empty(graph);
        TBuiltGraph built = way ? OpenWithEngine(graph, task, *way) : SetUpGraph(graph, task);
        // A server isn't asked again for what it didn't give.
        if (Succeeded(built.Outcome) || IsWebAddress(task.FileName) || task.Context.Stop.stop_requested())
            return built;
        if (way == usual)
            failure = std::move(built);
    }
    return failure;
}
