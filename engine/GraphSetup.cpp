#include "engine/GraphSetup.h"

#include "engine/FileTypes.h"
#include "engine/JoinedParts.h"

TBuiltGraph SetUpGraph(FilterGraph& graph, const TGraphTask& task)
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

    const auto& types = task.Context.Options<TFileTypeOptions>();
    QStringList soundExtensions;
    for (const QString& type : SplitNames(types.Audio.Extensions))
        soundExtensions += '.' + type;
    return BuildGraph(graph, item, task.Context, task.SoundFiles, soundExtensions);
}
