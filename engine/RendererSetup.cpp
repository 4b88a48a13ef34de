#include "engine/RendererSetup.h"

#include "app/Player.h"
#include "core/TntRegistry.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/FileTypes.h"
#include "engine/Playback.h"
#include "filterbase/GraphTools.h"
#include "filterbase/MediaTypes.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/Tee.h"
#include "platform/gpu/Screen.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

namespace {

constexpr auto videoTransform = "VTL Video Transform";
constexpr auto audioTransform = "VTL Audio Transform";
constexpr auto secondDevice = "Second Sound Device";
constexpr auto teeName = "Inf Tee";

// clang-format off
constexpr std::array<TRendererKind, 19> kinds { {
    { "Old Video Renderer",           "Video Renderer",                     TRendererKind::AsDecoded, false },
    { "Overlay Mixer(권장)",          "OverlayMixer",                       TRendererKind::Yuv,       false },
    { "VMR7 Windowed Mode",           "Video Mixing Renderer7(Windowed)",   TRendererKind::AsDecoded, false },
    { "VMR9 Windowed Mode",           "Video Mixing Renderer9(Windowed)",   TRendererKind::AsDecoded, true },
    { "VMR7 Renderless Mode",         "Video Mixing Renderer7(Renderless)", TRendererKind::AsDecoded, false },
    { "VMR9 Renderless Mode",         "Video Mixing Renderer9(Renderless)", TRendererKind::AsDecoded, true },
    { "DirectDraw RGB Surface",       "VTL Video Renderer",                 TRendererKind::Rgb,       false },
    { "DirectDraw Overlay Surface",   "VTL Video Renderer",                 TRendererKind::Yuv,       false },
    { "OpenGL Renderer",              "VTL Video Renderer",                 TRendererKind::AsDecoded, true },
    { "Direct 3D(DX7) YUV Surface",   "VTL Video Renderer",                 TRendererKind::Yuv,       false },
    { "Direct 3D(DX7) RGB Surface",   "VTL Video Renderer",                 TRendererKind::Rgb,       false },
    { "Direct 3D(DX9) YUV Surface",   "VTL Video Renderer",                 TRendererKind::Yuv,       true },
    { "Direct 3D(DX9) RGB Surface",   "VTL Video Renderer",                 TRendererKind::Rgb,       true },
    { "Direct 3D(DX8) RGB Surface",   "VTL Video Renderer",                 TRendererKind::Rgb,       false },
    { "Quorel's Video Renderer ",     "Quorel's Video Renderer",            TRendererKind::AsDecoded, true },
    { "Enhanced Video Renderer",      "Enhanced Video Renderer",            TRendererKind::AsDecoded, false },
    { "Enhanced Video Renderer(C/A)", "Enhanced Video Renderer(C/A)",       TRendererKind::AsDecoded, true },
    { "Null Renderer(비압축)",        "Null Renderer",                      TRendererKind::Unseen,    false },
    { "Null Renderer(압축)",          "Null Renderer(Compressed)",          TRendererKind::Unseen,    false },
} };
// clang-format on

// One kind of them.
class TMyVideoRenderer : public PictureRenderer {
public:
    explicit TMyVideoRenderer(const TRendererKind& kind)
        : Kind(kind)
    {
    }
    const TRendererKind& Kind;

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        const bool fits = Kind.Frames == TRendererKind::Rgb ? IsRGBVideoType(type)
            : Kind.Frames == TRendererKind::Yuv             ? !IsRGBVideoType(type)
                                                            : true;
        return fits && PictureRenderer::AcceptsInput(type);
    }
};

std::vector<std::shared_ptr<Filter>> SoundRenderers(const FilterGraph& graph)
{
    auto filters = graph.Filters();
    std::erase_if(filters, [](const auto& filter) { return !Query<IBasicAudio>(filter); });
    return filters;
}

OutputPin* Above(Filter& filter)
{
    const auto inputs = InputsOf(filter);
    return inputs.empty() ? nullptr : inputs.front()->Peer();
}

// Takes the filters of that name, which an earlier set-up has put before a filter, out again. What feeds it now.
OutputPin* Bypass(FilterGraph& graph, Filter& filter, const char* name)
{
    OutputPin* from = Above(filter);
    while (from && from->filter.Name().startsWith(QLatin1String(name))) {
        const auto between = std::static_pointer_cast<Filter>(from->filter.Shared());
        from = Above(*between);
        (void)graph.Remove(between);
    }
    return from;
}

bool Connect(FilterGraph& graph, OutputPin& from, Filter& to)
{
    if (from.ConnectedTo() && &from.ConnectedTo()->filter == &to)
        return true;
    const auto inputs = InputsOf(to);
    return !inputs.empty()
        && (Succeeded(graph.ConnectDirect(from, *inputs.front())) || Succeeded(graph.Connect(from, *inputs.front())));
}

// `transform` may be null, or refuse: then the two are connected without it.
bool ConnectThrough(
    FilterGraph& graph, OutputPin& from, const std::shared_ptr<Filter>& transform, const QString& name, Filter& to)
{
    if (transform) {
        (void)graph.Disconnect(from);
        (void)graph.Add(transform, name);
        const auto inputs = InputsOf(*transform);
        const auto outputs = OutputsOf(*transform);
        if (!inputs.empty() && !outputs.empty() && Succeeded(graph.ConnectDirect(from, *inputs.front()))
            && Succeeded(graph.ConnectDirect(*outputs.front(), *InputsOf(to).front())))
            return true;
        (void)graph.Remove(transform);
    }
    return Connect(graph, from, to);
}

} // namespace

// What holds for one graph, so that it can be set up on a thread of its own.
struct TRendererSetup::TChoice {
    const TRendererKind* Kind = nullptr;
    std::shared_ptr<::Screen> Screen;
    QString Device, SecondDevice;
    bool PlaysTwice = false;
    bool UsesVideoTransform = false, UsesAudioTransform = false;
    bool IsInPlace = false; // the audio transform
    std::function<std::shared_ptr<Filter>()> MakeVideoTransform, MakeAudioTransform;
};

TRendererSetup::TRendererSetup(TPlayer& player, TTntRegistry& settings, IEngineHost& host)
    : player(player)
    , settings(settings)
    , host(host)
{
    LoadOptions();
}

void TRendererSetup::LoadOptions() { Options.Load(settings.OpenArea()); }

const std::array<TRendererKind, 19>& TRendererSetup::Kinds() { return kinds; }

std::vector<SoundDevice> TRendererSetup::Devices() { return SoundDevices(); }

void TRendererSetup::ChooseKind(int kind)
{
    Options.VideoRenderDevice.Set(kind);
    SetUpAgain();
}

void TRendererSetup::ChooseDevice(int number)
{
    Options.AudioOutDevice.Set(number);
    SetUpAgain();
}

// ---- the choice -----------------------------------------------------------------------------------

TRendererSetup::TChoice TRendererSetup::Choose() const
{
    TChoice choice;
    choice.Kind = &kinds[size_t(Options.VideoRenderDevice)];
    choice.Screen = PictureScreen;
    const int device = Options.AudioOutDevice, second = Options.AltAudioOutDevice;
    if (device > 0 || second > 0) {
        const auto devices = Devices();
        const auto has = [&](int number) { return number > 0 && size_t(number) < devices.size(); };
        if (has(device))
            choice.Device = devices[size_t(device)].id;
        choice.PlaysTwice = has(second);
        if (choice.PlaysTwice)
            choice.SecondDevice = devices[size_t(second)].id;
    }
    choice.UsesVideoTransform = MakeVideoTransform && UsesVideoTransform();
    choice.UsesAudioTransform =
        MakeAudioTransform && !Options.FastestMode && Options.AudioTransType < TRendererOptions::None;
    choice.IsInPlace = Options.AudioTransType == TRendererOptions::InPlace;
    choice.MakeVideoTransform = MakeVideoTransform;
    choice.MakeAudioTransform = MakeAudioTransform;
    return choice;
}

bool TRendererSetup::UsesVideoTransform() const
{
    if (Options.FastestMode || Options.VideoTransType != TRendererOptions::ByRules)
        return !Options.FastestMode && Options.VideoTransType == TRendererOptions::Always;
    const TNowPlaying& now = player.Now;
    const auto isIn = [](const QString& names, const QString& text) {
        const QStringList list = SplitNames(names);
        return std::any_of(
            list.begin(), list.end(), [&](const QString& name) { return text.contains(name, Qt::CaseInsensitive); });
    };
    const bool isWide = now.PictureSize.width() >= Options.VideoNotUseWidth;
    const bool isHigh = now.PictureSize.height() >= Options.VideoNotUseHeight;
    const bool isLarge = Options.VideoNotUseOp == 1 ? isWide && isHigh : isWide || isHigh;
    const bool isExcluded = (Options.UseVideoNotUseFCC && isIn(Options.VideoNotUseFCC, now.VideoFourCC))
        || (Options.UseVideoNotUseExt && isIn(Options.VideoNotUseExt, ExtensionOfFile(now.FileName)))
        || (Options.UseVideoNotUseFSP && now.FrameRate > 0
            && now.FrameRate >= QString(Options.VideoNotUseFSP).toDouble())
        || (Options.UseVideoNotUseRes && !now.PictureSize.isEmpty() && isLarge)
        || (Options.UseVideoNotUseCap && !player.Subtitles->HasSubtitles());
    return !isExcluded;
}

// ---- the set-up -----------------------------------------------------------------------------------

void TRendererSetup::SetUp(FilterGraph& graph) const
{
    const TChoice choice = Choose();
    CreateVideoRenderer(graph, choice);
    SetupAudioPath(graph, choice);
}

// The graph's own thread does it, between a stop and a start.
void TRendererSetup::SetUpAgain()
{
    const auto& graph = player.Playback->Graph();
    if (!graph)
        return;
    graph->Later([choice = Choose()](FilterGraph& graph) {
        const State before = graph.GetState();
        (void)graph.Stop();
        CreateVideoRenderer(graph, choice);
        SetupAudioPath(graph, choice);
        if (graph.GetState() != State::Stopped) // somebody has commanded it meanwhile
            return;
        if (before == State::Running)
            (void)graph.Run();
        else if (before == State::Paused)
            (void)graph.Pause();
    });
    host.StatesChanged();
}

void TRendererSetup::CreateVideoRenderer(FilterGraph& graph, const TChoice& choice)
{
    std::shared_ptr<Filter> renderer = FindVideoRenderer(graph);
    OutputPin* from = renderer ? Bypass(graph, *renderer, videoTransform) : nullptr;
    if (!from)
        return;
    const auto* current = dynamic_cast<const TMyVideoRenderer*>(renderer.get());
    if (!current || &current->Kind != choice.Kind) {
        const auto chosen = std::make_shared<TMyVideoRenderer>(*choice.Kind);
        (void)graph.Disconnect(*from);
        (void)graph.Add(chosen, choice.Kind->GraphName);
        if (Connect(graph, *from, *chosen)) {
            (void)graph.Remove(renderer);
            renderer = chosen;
        } else { // it can't show this film: the old one does
            (void)graph.Remove(chosen);
        }
    }
    ConnectThrough(
        graph, *from, choice.UsesVideoTransform ? choice.MakeVideoTransform() : nullptr, videoTransform, *renderer);
    if (const auto target = Query<IPictureTarget>(renderer))
        target->SetScreen(choice.Kind->Frames == TRendererKind::Unseen ? nullptr : choice.Screen);
}

void TRendererSetup::SetupAudioPath(FilterGraph& graph, const TChoice& choice)
{
    if (const auto second = graph.FindByName(secondDevice))
        (void)graph.Remove(second);
    const auto renderers = SoundRenderers(graph);
    for (size_t i = 0; i < renderers.size(); i++) {
        Filter& renderer = *renderers[i];
        Bypass(graph, renderer, teeName);
        OutputPin* from = Bypass(graph, renderer, audioTransform);
        if (!from)
            continue;
        QString name = audioTransform;
        if (renderers.size() > 1)
            name += ' ' + QString::number(i);
        name += choice.IsInPlace ? "(Inpalce)" : "(Copy)"; // spelt so where graphs are stored
        ConnectThrough(graph, *from, choice.UsesAudioTransform ? choice.MakeAudioTransform() : nullptr, name, renderer);
        if (const auto target = Query<ISoundTarget>(renderers[i]))
            target->SetDevice(choice.Device);
    }
    if (!choice.PlaysTwice || renderers.empty())
        return;

    // The same sound on another device too.
    OutputPin* from = Above(*renderers.back());
    const auto tee = std::make_shared<Tee>();
    const auto second = std::make_shared<SoundRenderer>();
    second->SetDevice(choice.SecondDevice);
    if (const auto first = Query<IBasicAudio>(renderers.back())) {
        (void)second->SetVolume(first->Volume());
        (void)second->SetBalance(first->Balance());
    }
    (void)graph.Disconnect(*from);
    (void)graph.Add(tee, teeName);
    if (Failed(graph.ConnectDirect(*from, tee->Input()))
        || Failed(graph.ConnectDirect(*OutputsOf(*tee).back(), *InputsOf(*renderers.back()).front()))) {
        (void)graph.Remove(tee);
        Connect(graph, *from, *renderers.back());
        return;
    }
    (void)graph.Add(second, secondDevice);
    (void)graph.ConnectDirect(*OutputsOf(*tee).back(), second->Input());
}
