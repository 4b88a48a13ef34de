/*
 * Asks whoever has set ServeFile for a source, adds it to the graph and notes the attempt with the
 * builder.
 */
#include "engine/builder/PlugInSources.h"

#include "filterbase/graph/GraphTools.h"
#include "platform/text/FileName.h"

std::atomic<std::shared_ptr<const TServeFile>> ServeFile;

bool IsPlayedByPlugIn(const FilterGraph& graph) { return FindFilterByInterface<IPlugInPlayer>(graph) != nullptr; }

TSource TryServedFile(FilterGraph& graph, TCustomGraphBuilder& builder, const QString& fileName)
{
    // Loaded once: this copy keeps the function alive during the call, even if another thread
    // replaces it meanwhile.
    const auto serve = ServeFile.load();
    const TServedFile served = serve ? (*serve)(fileName, graph, builder.Context) : TServedFile();
    if (!served.Source)
        return {};
    const QString name = served.Title.isEmpty() ? NameInFolder(fileName) : served.Title;
    builder.NoteTried(name);
    if (Failed(graph.Add(served.Source, name)))
        return {};
    builder.NoteOpened(*served.Source, true);
    return { served.Source, S_OK, false };
}
