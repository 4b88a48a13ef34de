#include "engine/builder/PlugInSources.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/text/FileName.h"

bool IsPlayedByPlugIn(const FilterGraph& graph) { return FindFilterByInterface<IPlugInPlayer>(graph) != nullptr; }

TSource TryPlugInReader(FilterGraph& graph, TCustomGraphBuilder& builder, const QString& fileName)
{
    const auto reader = CreateBuiltInFilter({ CLSID_PlugInReader, builder.Context });
    const auto loader = Query<IFileSourceFilter>(reader);
    if (!loader || loader->Load(fileName) != S_OK)
        return {};
    const auto served = Query<IPlugInReader>(reader);
    const QString title = served ? served->Title() : QString();
    const QString name = title.isEmpty() ? NameInFolder(fileName) : title;
    builder.NoteTried(name);
    if (Failed(graph.Add(reader, name)))
        return {};
    builder.NoteOpened(*reader, true);
    return { reader, S_OK, false };
}
