/*
 * Rebuilds the end of a graph's sound path to suit the chosen devices and options. Choose collects
 * the settings, and SetupAudioPath applies them to each sound renderer. It can run again on a
 * graph it has already wired, because it first takes out its own second device, tee and
 * transforms, which it finds by name. ReplaceSource puts another source pin before the same path
 * and drops the decoders in between.
 */
#include "engine/renderers/SoundPath.h"

#include "audio/switchers/SoundSwitcher.h"
#include "engine/Player.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/discs/DvdOptions.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/Tee.h"

namespace {

constexpr auto audioTransform = "VTL Audio Transform";
constexpr auto secondDevice = "Second Sound Device";
constexpr auto teeName = "Inf Tee";

std::vector<std::shared_ptr<Filter>> SoundRenderers(const FilterGraph& graph)
{
    auto filters = graph.Filters();
    std::erase_if(filters, [](const auto& filter) { return !Query<IBasicAudio>(filter); });
    return filters;
}

void RemoveNeedlessSwitchers(FilterGraph& graph)
{
    for (const auto& switcher : ListFiltersByInterface<TSoundSwitcher>(graph)) {
        const auto streams = switcher->Streams();
        InputPin* to = switcher->Output().Peer();
        if (streams.size() != 1 || !to)
            continue;
        // Both neighbours are noted before the switcher is removed, because its pins no longer
        // lead to them afterwards.
        OutputPin* from = streams.front()->Peer();
        (void)graph.Remove(switcher);
        (void)graph.ConnectDirect(*from, *to);
    }
}

void RemoveCrossFading(FilterGraph& graph)
{
    // Each pass removes one renderer and searches afresh. A failed removal has to end the loop, or
    // the same filter would be found again forever.
    while (const auto fading = FindFilterByClassID(graph, CLSID_CrossfadingRenderer)) {
        OutputPin* from = Above(*fading);
        if (Failed(graph.Remove(fading)) || !from)
            return;
        const auto plain = std::make_shared<SoundRenderer>();
        (void)graph.Add(plain, "Default Sound Device");
        Connect(graph, *from, *plain);
    }
}

bool IsDecoder(Filter& filter)
{
    // Decides by elimination. The name is compared by its beginning, since a number and "(Copy)"
    // may follow it.
    return !Query<IRenderer>(&filter) && !Query<TSoundSwitcher>(&filter) && filter.ClassId() != CLSID_InfTee
        && !filter.Name().startsWith(audioTransform);
}

// The same sound on another device too.
void AddSecondDevice(FilterGraph& graph, const std::shared_ptr<Filter>& renderer, const QString& device)
{
    OutputPin* from = Above(*renderer);
    if (!from) // the usual device takes nothing of it either
        return;
    const auto tee = std::make_shared<Tee>();
    const auto second = std::make_shared<SoundRenderer>();
    second->SetDevice(device);
    second->StayOnDevice(); // the usual one would play everything twice
    if (const auto first = Query<IBasicAudio>(renderer)) {
        (void)second->SetVolume(first->Volume());
        (void)second->SetBalance(first->Balance());
    }
    (void)graph.Disconnect(*from);
    (void)graph.Add(tee, teeName);
    // The usual device is joined to the tee first. If that fails, the tee goes and the direct path
    // is restored before the second device has entered the graph. For that device the last output
    // is asked for again, as the earlier one is taken by then.
    if (Failed(graph.ConnectDirect(*from, tee->Input()))
        || Failed(graph.ConnectDirect(*OutputsOf(*tee).back(), *InputsOf(*renderer).front()))) {
        (void)graph.Remove(tee);
        Connect(graph, *from, *renderer);
        return;
    }
    (void)graph.Add(second, secondDevice);
    (void)graph.ConnectDirect(*OutputsOf(*tee).back(), second->Input());
}

} // namespace

TSoundPath TSoundPath::Choose(const TPlayer& player, TMakeTransform make)
{
    const TRendererOptions& options = player.Renderers->Options;
    const bool isLeftOut = player.Now.IsDisc && player.Options<TDvdOptions>().DVDNotuseAudTrans;
    // Only the values below None, Copying and InPlace, lead to a transform. The fastest mode or a
    // disc that leaves it out overrules them.
    const bool transforms = !options.FastestMode && !isLeftOut && options.AudioTransType < TRendererOptions::None;
    const TGraphOptions& building = player.Options<TGraphOptions>();
    auto& devices = player.Options<TSoundDeviceOptions>();
    // Cross-fading is refused only when the item is a film and AudioUseSRAudioOnly is set. The
    // device numbers become ids later, in SetupAudioPath.
    return { &devices, devices.NumberFor(player.Now.IsDisc), devices.AltAudioOutDevice,
        transforms ? std::move(make) : nullptr, options.AudioTransType == TRendererOptions::InPlace,
        !(options.AudioUseSRAudioOnly && player.Now.IsFilm), building.UseWaveOutSPDIF };
}

std::vector<std::shared_ptr<Filter>> TSoundPath::SetupAudioPath(FilterGraph& graph, const TFilterContext& context) const
{
    std::vector<std::shared_ptr<Filter>> transforms;
    // Has to go before the renderers are listed, or it would be counted as one of them and get a
    // transform of its own.
    if (const auto second = graph.FindByName(secondDevice))
        (void)graph.Remove(second);
    RemoveNeedlessSwitchers(graph);
    if (!MayCrossFade)
        RemoveCrossFading(graph);
    const auto renderers = SoundRenderers(graph);
    const QString device = Devices->IdOf(Device), second = Devices->IdOf(SecondDevice);
    for (size_t i = 0; i < renderers.size(); i++) {
        Filter& renderer = *renderers[i];
        OutputPin* from = Bypass(graph, renderer, { teeName, audioTransform });
        if (!from)
            continue;
        // One renderer gives "VTL Audio Transform(Copy)"; two give "VTL Audio Transform 0(Copy)"
        // and "VTL Audio Transform 1(Copy)". The common beginning is what Bypass is given and
        // IsDecoder looks for.
        QString name = audioTransform;
        if (renderers.size() > 1)
            name += ' ' + QString::number(i);
        name += IsInPlace ? "(Inpalce)" : "(Copy)";                  // spelt so where graphs are stored
        if (const auto target = Query<ISoundTarget>(renderers[i])) { // the device says what it takes
            target->SetDevice(device);
            target->LetCompressedGoElsewhere(MayUseDigitalDevice);
        }
        const auto transform = MakeTransform ? MakeTransform(context) : nullptr;
        if (ConnectThrough(graph, *from, transform, name, renderer))
            transforms.push_back(transform);
    }
    // An empty id means no second device. With several renderers only the last one's sound is
    // doubled.
    if (!second.isEmpty() && !renderers.empty())
        AddSecondDevice(graph, renderers.back(), second);
    return transforms;
}

bool TSoundPath::ReplaceSource(FilterGraph& graph, OutputPin& old, OutputPin& fresh)
{
    // The old pin must be connected. The walk goes down past the decoders to the first input worth
    // keeping: with source, decoder, transform and renderer, that is the transform's input. A
    // decoder without a connected output ends it before anything was changed.
    InputPin* to = old.Peer();
    while (IsDecoder(to->filter)) {
        const OutputPin* decoded = FindConnectedPin<OutputPin>(to->filter);
        if (!decoded)
            return false;
        to = decoded->Peer();
    }
    for (InputPin* next = old.Peer(); next != to;) {
        // Holding the decoder keeps it alive through its removal; the next pin is read first,
        // while the connection still exists.
        const auto decoder = next->filter.shared_from_this();
        next = FindConnectedPin<OutputPin>(*decoder)->Peer();
        (void)graph.Remove(decoder);
    }
    (void)graph.Disconnect(old);
    if (Succeeded(graph.Connect(fresh, *to)))
        return true;
    (void)graph.Connect(old, *to);
    // The old source has been offered the same input again, through Connect because its decoders
    // are gone. False tells the caller that the fresh pin isn't in use.
    return false;
}
