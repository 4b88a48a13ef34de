#include "engine/GraphSetup.h"

#include "engine/FileTypes.h"

TBuiltGraph SetUpGraph(FilterGraph& graph, const TGraphTask& task)
{
    const TUrlKind& address = task.Address;
    TGraphItem item { task.FileName };
    item.IsRadio = address.UrlIcyResponse;
    item.IsEndless = address.UrlChecked && address.UrlContentLength == 0;
    item.IsAsfStream = address.UrlAsfStream || address.UrlWindowsMediaType;
    item.IsAviStream = address.UrlAviStream;

    const auto& types = task.Context.Options<TFileTypeOptions>();
    QStringList soundExtensions;
    for (const QString& type : SplitNames(types.Audio.Extensions))
        soundExtensions += '.' + type;
    return BuildGraph(graph, item, task.Context, task.SoundFiles, soundExtensions);
}
