/*
 * Serves the codes that plug-ins send from within the process. SendCommand first picks out the
 * codes that deal in addresses, then offers the argument as a record, and at last treats it as a
 * plain number. Objects are answered as bare addresses, which keep nothing alive.
 */
#include "capture/television/Television.h"
#include "commands/Dispatcher.h"
#include "commands/QueryCodes.h"
#include "engine/CurrentSubtitles.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/visual/Visualization.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/DvdRoles.h"
#include "plugins/messages/PlayerRequests.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinPanel.h"

#include <vantorel/plugins.h>

namespace {

// A plug-in gives an address without a length, so the room is taken as that of the largest record.
constexpr size_t largestRecord =
    std::max({ pictureRecordSize, subtitleStyleRecordSize, equalizerRecordSize, mediaFormatRecordSize });

template <class Role> intptr_t RoleIn(const FilterGraph& graph)
{
    return reinterpret_cast<intptr_t>(FindFilterByInterface<Role>(graph).get());
}

// Objects of the player, for plug-ins that are written with its classes. They stay as long as the item.
intptr_t GraphObject(const TPlayer& player, intptr_t which)
{
    enum { DvdInfo, DvdControl, Graph, SecondGraph, StageWindow, StreamSelect };
    // The window and the second graph come before the check for a graph, so they can be had with
    // no item open.
    if (which == StageWindow)
        return intptr_t(player.Skin->MainPanel().winId());
    if (which == SecondGraph)
        return player.Visuals ? reinterpret_cast<intptr_t>(player.Visuals->SecondGraph().get()) : 0;
    const std::shared_ptr<FilterGraph>& graph = player.Playback->Graph();
    if (!graph)
        return 0;
    switch (which) {
    case DvdInfo:
        return RoleIn<IDvdInfo>(*graph);
    case DvdControl:
        return RoleIn<IDvdControl>(*graph);
    case Graph:
        return reinterpret_cast<intptr_t>(graph.get());
    case StreamSelect:
        return RoleIn<IAMStreamSelect>(*graph);
    default:
        return 0;
    }
}

Result RenderPins(const TPlayer& player, const VTLGraphPins& request)
{
    if (!request.graph || !player.Television)
        return E_FAIL;
    std::vector<OutputPin*> pins;
    for (void* const pin : request.pins) {
        // Empty places are passed over, so a request needn't fill its whole array.
        if (pin)
            pins.push_back(static_cast<OutputPin*>(pin));
    }
    auto& use = player.Options<TRendererOptions>().VideoTransType;
    std::function<void(bool)> then;
    if (request.asTheyAre && use != TRendererOptions::Never) {
        // The old setting is copied before the next line changes it, and the callback puts it
        // back. Where the option is Never already, the callback stays empty and nothing is
        // changed.
        then = [&use, before = TRendererOptions::TTransformUse(use)](bool) { use.Use(before); };
        use.Use(TRendererOptions::Never); // until they are shown
    }
    const auto& graph = *static_cast<const std::shared_ptr<FilterGraph>*>(request.graph);
    const Result result = player.Television->RenderClientPins(graph, pins, then);
    // On failure the setting is put back here, or Never could remain for later items.
    if (then && Failed(result))
        then(false);
    return result;
}

// Stays until the next is asked for.
intptr_t NameOfSubtitleClass(const TPlayer& player, intptr_t index)
{
    static QByteArray name;
    const std::lock_guard hold(SubtitleLock());
    const TSubtitleTrack& track = *player.Subtitles->GetSubtitleTrack();
    // Only the upper end is checked, since SendCommand lets no negative index through.
    if (index >= track.GetClassCount())
        return 0;
    name = track.GetClassName(int(index)).toUtf8();
    return reinterpret_cast<intptr_t>(name.constData());
}

} // namespace

intptr_t SendCommand(TPlayer& player, int code, intptr_t argument)
{
    if (code == GraphObjectQuery)
        return GraphObject(player, argument);
    // A null argument fails at once, as RenderPins reads the record without looking.
    if (code == RenderPinsQuery)
        return intptr_t(argument ? RenderPins(player, *reinterpret_cast<const VTLGraphPins*>(argument)) : E_FAIL);
    if (code == SubtitleClassQuery && argument >= 0)
        return NameOfSubtitleClass(player, argument);
    // The code decides whether the argument is an address. If Exchange refuses it, the same value
    // goes on below as a number; if it accepts, the answer is 0.
    if (argument && player.Commands->Exchange(code, { reinterpret_cast<char*>(argument), largestRecord }))
        return 0;
    if (player.Commands->Exists(code)) // who only asks disturbs nobody
        player.Skin->HidePopups();
    return player.Commands->Answer(code, int(argument));
}
