#include "engine/GraphSetup.h"

#include "core/archives/ArchiveEntry.h"
#include "engine/FileTypes.h"
#include "engine/JoinedParts.h"
#include "engine/OpeningOptions.h"
#include "engine/builder/CustomGraphBuilder.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/PlugInSources.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"
#include "sources/engines/RealMediaSource.h"

#include <algorithm>

namespace {

struct TEngine {
    TOption<QString> TEngineOptions::*List;
    const char* Name; // of its source in the graph
    Guid Source;
};

const TEngine engines[] = {
    { &TEngineOptions::RealMediaBaseString, "VTL RealMedia Source Filter", CLSID_RealMediaSource },
    { &TEngineOptions::WinampBaseString, "VTL Winamp Audio Source", CLSID_PlugInSoundSource },
    { &TEngineOptions::QuickTimeString, "VTL QuickTime Source Filter", CLSID_QTMediaSource },
    { &TEngineOptions::MPlayerString, "VTL MPlayer Source Filter", CLSID_MPlayerSplitter },
};
const TEngine& plugIns = engines[1];

// An extension counts as one only at the end: "film.rarbg.mkv" is no ".RA".
bool Lists(const QString& list, const QString& name)
{
    const QString extension = ExtensionOfFile(IsWebAddress(name) ? name.section('?', 0, 0) : name);
    return std::ranges::any_of(SplitNames(list), [&](const QString& item) {
        return item.startsWith(u'.') ? extension.compare(item, Qt::CaseInsensitive) == 0
                                     : name.contains(item, Qt::CaseInsensitive);
    });
}

// It is called after the plug-in from then on. Its pictures come from a source of their own.
Result RenderPlugIn(FilterGraph& graph, TCustomGraphBuilder& builder, const std::shared_ptr<Filter>& source)
{
    const auto plugIn = Query<IPlugInPlayer>(source);
    (void)graph.Remove(source);
    (void)graph.Add(source, QStringLiteral("%1(%2)").arg(plugIns.Name, plugIn->PlugInName()));
    const Result result = builder.RenderOutputs(graph, *source);
    const auto pictures = result == S_OK ? plugIn->PictureSource() : nullptr;
    if (pictures && Succeeded(graph.Add(pictures, "Winamp Video Source"))
        && Failed(builder.RenderOutputs(graph, *pictures)))
        (void)graph.Remove(pictures); // it is heard all the same
    return result;
}

TBuiltGraph OpenWithEngine(FilterGraph& graph, const TGraphTask& task, const TEngine& engine)
{
    TBuiltGraph built;
    built.Outcome = VFW_E_NOT_FOUND;
    const auto filter = CreateBuiltInFilter({ engine.Source, task.Context });
    if (!filter)
        return built;
    TGraphItem item { task.FileName };
    item.Container = DetectContainerOfFile(task.FileName);
    const auto builder = MakeGraphBuilder(graph, item, task.Context);
    const TSource source = OpenSource(graph, *builder, filter, engine.Name, task.FileName);
    built.Container = ContainerName(KindOf(item.Container));
    built.Outcome = !source.Reader ? source.Outcome
        : &engine == &plugIns      ? RenderPlugIn(graph, *builder, source.Reader)
                                   : builder->RenderOutputs(graph, *source.Reader);
    built.Tried = builder->Tried();
    built.Unrendered = builder->UnrenderedPins();
    return built;
}

// Stations go to plug-ins at once, if a person wants it so.
bool SuitsPlugIns(const TEngineOptions& lists, const TGraphTask& task)
{
    const TUrlKind& address = task.Address;
    const bool isStation =
        (lists.ShoucastToWinamp && address.UrlIcyResponse) || address.UrlOggStream || address.UrlIcyBitRate;
    const auto isFilm = [&] { return !IsWebAddress(task.FileName) && HasOggVideo(task.FileName); };
    return (isStation || Lists(lists.WinampBaseString, task.FileName)) && !isFilm();
}

void Empty(FilterGraph& graph)
{
    for (const auto& filter : graph.Filters())
        (void)graph.Remove(filter);
}

TBuiltGraph OpenWithFilters(FilterGraph& graph, const TGraphTask& task)
{
    const TUrlKind& address = task.Address;
    TGraphItem item { task.FileName };
    item.IsRadio = address.UrlIcyResponse;
    item.IsEndless = address.UrlChecked && address.UrlContentLength == 0;
    item.IsAsfStream = address.UrlAsfStream || address.UrlWindowsMediaType;
    item.IsAviStream = address.UrlAviStream;
    item.JoinedParts = task.Context.JoinedParts;
    item.LaterEntries = task.LaterEntries;
    item.PromptSeamless = [&] { return TJoinedParts::PromptSeamless(task.Context.Stop); };

    QStringList soundExtensions;
    for (const QString& type : SplitNames(task.Context.Options<TFileTypeOptions>().Audio.Extensions))
        soundExtensions += '.' + type;
    return BuildGraph(graph, item, task.Context, task.SoundFiles, soundExtensions);
}

} // namespace

TBuiltGraph SetUpGraph(FilterGraph& graph, const TGraphTask& task)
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
        if (isAlone && (&engine == &plugIns ? SuitsPlugIns(lists, task) : Lists(lists.*engine.List, task.FileName)))
            ways.push_back(&engine);
    }
    if (!isUsual)
        ways.push_back(usual);
    if (isAlone && !std::ranges::count(ways, &plugIns)) // a format that nobody else knows may be one of theirs
        ways.push_back(&plugIns);

    TBuiltGraph failure;
    for (bool isRefused = false; const TEngine* way : ways) {
        if (isRefused && way != &plugIns) // a server isn't asked again for what it didn't give; plug-ins know others
            continue;
        Empty(graph);
        TBuiltGraph built = way ? OpenWithEngine(graph, task, *way) : OpenWithFilters(graph, task);
        const bool isGivenUp = built.Outcome == E_LOGIN_CANCELLED || task.Context.Stop.stop_requested();
        if (Succeeded(built.Outcome) || isGivenUp)
            return built;
        const bool hasAsked = IsWebAddress(task.FileName) && way != &plugIns;
        if (way == usual || hasAsked)
            failure = std::move(built);
        isRefused |= hasAsked;
    }
    return failure;
}
