#include "engine/builder/DVDGraphBuilder.h"

#include "platform/disc/DvdEncryption.h"
#include "platform/text/FileName.h"

Result TDVDGraphBuilder::RenderDvdVolume(
    FilterGraph& graph, const QString& path, const std::function<void(DvdNavigator&)>& prepare)
{
    const QString name = "DVD Navigator";
    const auto navigator = std::make_shared<DvdNavigator>();
    NoteTried(name);
    if (Failed(graph.Add(navigator, name)))
        return VFW_E_DVD_RENDERFAIL;
    // Who chooses a file of the disc means the disc.
    const bool isTable = path.endsWith(u".ifo", Qt::CaseInsensitive);
    if (const Result loaded = navigator->Load(isTable ? FolderOfFile(path) : path); Failed(loaded)) {
        (void)graph.Remove(navigator);
        return loaded == VFW_E_COPYPROT_FAILED ? loaded : VFW_E_DVD_RENDERFAIL;
    }
    AddExtraObject(navigator);
    if (prepare)
        prepare(*navigator);
    const Result result = RenderOutputs(graph, *navigator);
    return result == VFW_E_CANNOT_RENDER ? VFW_E_DVD_DECNOTENOUGH : result;
}
