/*
 * Chooses and rewires the renderers of the open item. Choose turns the options into a
 * TRendererChoice, Wire applies that to a stopped graph, and Take keeps the resulting transforms
 * and presenter until Forget. SetUpAgain runs the same round for a graph already in use: it
 * chooses at once, wires in the graph's own time and posts the result back. While SetUpSecondGraph
 * is set, the picture belongs to the second graph, and only the sound transforms are taken over
 * from the item's graph.
 */
#include "engine/renderers/RendererSetup.h"

#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/StreamFacts.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/Wiring.h"
#include "filterbase/graph/GraphTools.h"

TTransforms TRendererChoice::Wire(FilterGraph& graph, const TFilterContext& context) const
{
    // Braces evaluate from left to right, so the picture is wired before the sound.
    return { Picture.CreateVideoRenderer(graph, context), Sound.SetupAudioPath(graph, context) };
}

// The header's initialisers for PicturePlugIns and MakeVideoTransform run before these. Their
// order in the class matters, as the second is made from the first.
TRendererSetup::TRendererSetup(TPlayer& player, TSettingsStore& settings)
    : Options(settings.Options().Get<TRendererOptions>())
    , Presentation(player, settings)
    , Effects(player, settings)
    , player(player)
    , transformSetup(player, settings)
{
}

// The kind must be a valid index, as it isn't checked. An Unseen kind is tied to the file name and
// not stored: with 3 stored, the next item is shown with 3 again.
void TRendererSetup::ChooseKind(int kind)
{
    const bool isUnseen = TPicturePath::Kinds()[size_t(kind)].Frames == TRendererKind::Unseen;
    hiddenItem = isUnseen ? player.Now.FileName : QString();
    if (!isUnseen)
        Options.VideoRenderDevice.Set(kind);
    SetUpAgain();
}

// The next song is made ready while this one plays, and isn't meant.
bool TRendererSetup::HidesPicture() const { return !hiddenItem.isEmpty() && hiddenItem == player.Now.FileName; }

int TRendererSetup::OfferedKind() const
{
    const int kind = HidesPicture() ? TPicturePath::NoPicture : int(Options.VideoRenderDevice);
    return TPicturePath::Kinds()[size_t(kind)].Offered;
}

void TRendererSetup::ChooseDevice(int number)
{
    auto& devices = player.Options<TSoundDeviceOptions>();
    const auto isSilence = [&devices] {
        return devices.IsSilence(devices.Numbered(KnownSoundDevices())[devices.AudioOutDevice].id);
    };
    // Must be read before Set, since the lambda looks at the device chosen at that moment.
    const bool wasSilence = isSilence();
    devices.AudioOutDevice.Set(number);
    devices.Keep(KnownSoundDevices());
    if (wasSilence || isSilence() || player.Playback->IsStation()) // which can't go on from its place
        player.Opening->ReopenMedia();
    else
        SetUpAgain();
}

TRendererChoice TRendererSetup::Choose() const
{
    return { TPicturePath::Choose(player, transformSetup.ForOpenItem(MakeVideoTransform)),
        TSoundPath::Choose(player, MakeAudioTransform) };
}

void TRendererSetup::Take(FilterGraph& graph, const TFilterContext& itemContext, TTransforms wired)
{
    // Kept for SetUpAgain, which wires with it later and asks its stop token whether the item is
    // still open.
    context = itemContext;
    transforms = std::move(wired);
    TPicturePath::GiveScreen(graph, PictureScreen);
    Presentation.Take(graph);
}

void TRendererSetup::Forget()
{
    context = {};
    transforms = {};
    hiddenItem.clear();
    Presentation.Forget();
}

TPicturePath TRendererSetup::ChooseForSecondGraph() const
{
    constexpr TTransformFlags asItIs { .AcceptCommonInputFormats = true, .NeverResizes = true, .NoSpaces = true };
    TPicturePath path = TPicturePath::Choose(player, {});
    // Set after Choose and without a condition, so this graph gets a transform whatever the
    // options say about films.
    path.MakeTransform = TTransformSetup::TransformMaker(PicturePlugIns, asItIs);
    return path;
}

void TRendererSetup::TakeSecondGraph(FilterGraph& graph, std::shared_ptr<Filter> transform)
{
    transforms.Video = std::move(transform);
    TPicturePath::GiveScreen(graph, PictureScreen);
    Presentation.Take(graph);
}

void TRendererSetup::ForgetSecondGraph()
{
    // Cleared so that SetUpAgain treats the picture as the item's own again.
    SetUpSecondGraph = {};
    transforms.Video.reset();
    Presentation.Forget();
}

void TRendererSetup::ShowItemAgain()
{
    FilterGraph& graph = *player.Playback->Graph();
    const auto transform = FindFilterByInterface<TVideoTransform>(graph);
    transforms.Video = transform;
    TPicturePath::GiveScreen(graph, PictureScreen);
    Presentation.Take(graph);
    ReadStreamFacts(graph, player.Now);
    // Without a transform there is nothing that could repeat the still picture, so the graph is
    // wired anew.
    transform ? transform->ShowStillAgain() : SetUpAgain();
}

// The graph's own thread does it, between a stop and a start.
void TRendererSetup::SetUpAgain()
{
    if (SetUpSecondGraph)
        SetUpSecondGraph();
    const auto& graph = player.Playback->Graph();
    if (!graph)
        return;
    // While the second graph shows its picture, the item's graph gets no screen.
    const auto screen = SetUpSecondGraph ? nullptr : PictureScreen;
    // The choice and context are captured by value here, so the later work doesn't read options
    // that may have changed by then.
    graph->Later([this, choice = Choose(), context = context, screen](FilterGraph& graph) {
        if (context.Stop.stop_requested())
            return;
        // Remembered before the stop, so that Resume can bring a playing or paused graph back to
        // where it was.
        const State before = graph.GetState();
        (void)graph.Stop();
        TTransforms wired = choice.Wire(graph, context);
        TPicturePath::GiveScreen(graph, screen);
        Post(QCoreApplication::instance(), [this, wired = std::move(wired), stop = context.Stop] {
            if (stop.stop_requested()) // else the item is open, and this lives
                return;
            transforms.Audio = wired.Audio;
            if (SetUpSecondGraph) // the picture is that graph's
                return;
            transforms.Video = wired.Video;
            Presentation.Take(*player.Playback->Graph());
        });
        Resume(graph, before);
    });
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}
