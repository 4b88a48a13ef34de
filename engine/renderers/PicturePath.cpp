/*
 * Sets up the end of the picture's path in a graph: an optional upright filter, an optional video
 * transform, and a renderer. Choose turns the player's options into a plan, and
 * CreateVideoRenderer carries it out on a graph that already has a renderer, by taking the old end
 * apart and building anew from the pin that fed it. When the wanted renderer can't be connected,
 * simpler ones follow, down to one that shows nothing so that the sound still plays. GiveScreen
 * and PresenterOf work on the finished graph.
 */
#include "engine/renderers/PicturePath.h"

#include "engine/CurrentSubtitles.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/builder/GraphOptions.h"
#include "engine/discs/DvdOptions.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/UprightFilter.h"
#include "platform/text/FileName.h"
#include "video/presenters/LeftoverVideoRenderer.h"
#include "video/presenters/MeasuringPresenter.h"
#include "video/presenters/OverlayLayers.h"
#include "video/presenters/PresenterOptions.h"
#include "video/presenters/PresentingRenderer.h"

namespace {

// The transform goes into the graph under this name, and TakeApart finds the one of an earlier
// set-up by it.
constexpr auto videoTransform = "VTL Video Transform";

// The values are the numbers kept in the settings, and they index the table of kinds below, so a
// new kind needs the same position in both. Order matters too: NeedsTransform tests a range, and
// CreateRenderer and KindInShortList calculate with the values.
enum TKind {
    OldRenderer,
    OverlayMixer,
    Windowed7,
    Windowed9,
    Renderless7,
    Renderless9,
    DirectDrawRgb,
    DirectDrawOverlay,
    OpenGl,
    Yuv7,
    Rgb7,
    Yuv9,
    Rgb9,
    Rgb8,
    Outside,
    Enhanced,
    EnhancedCustom,
    NullUncompressed,
    NullCompressed,

    // What is offered, beside OpenGl and NullCompressed.
    Simple = OverlayMixer,
    Usual = Windowed9,
    Converted = Rgb9
};

// clang-format off
constexpr std::array<TRendererKind, 19> kinds { {
    { Simple,         "Video Renderer",                     TRendererKind::AsDecoded },
    { Simple,         "Video Renderer",                     TRendererKind::AsDecoded },
    { Simple,         "Video Mixing Renderer7(Windowed)",   TRendererKind::AsDecoded },
    { Usual,          "Video Mixing Renderer9(Windowed)",   TRendererKind::AsDecoded },
    { Simple,         "Video Mixing Renderer7(Renderless)", TRendererKind::AsDecoded },
    { Usual,          "Video Mixing Renderer9(Renderless)", TRendererKind::AsDecoded },
    { Converted,      "VTL Video Renderer",                 TRendererKind::Rgb },
    { Simple,         "VTL Video Renderer",                 TRendererKind::Yuv },
    { OpenGl,         "VTL Video Renderer",                 TRendererKind::AsDecoded },
    { Simple,         "VTL Video Renderer",                 TRendererKind::Yuv },
    { Converted,      "VTL Video Renderer",                 TRendererKind::Rgb },
    { Usual,          "VTL Video Renderer",                 TRendererKind::Yuv },
    { Converted,      "VTL Video Renderer",                 TRendererKind::Rgb },
    { Converted,      "VTL Video Renderer",                 TRendererKind::Rgb },
    { Usual,          "Quorel's Video Renderer",            TRendererKind::AsDecoded },
    { Simple,         "Enhanced Video Renderer",            TRendererKind::AsDecoded },
    { Usual,          "Enhanced Video Renderer(C/A)",       TRendererKind::AsDecoded },
    { NullCompressed, "VTL Null Video Renderer(Uncomp)",    TRendererKind::Unseen },
    { NullCompressed, "VTL Null Video Renderer",            TRendererKind::Unseen },
} };

constexpr TOfferedKind offeredKinds[] = {
    { Usual,          "보통 (권장)" },
    { Simple,         "셰이더와 크기 조절 방법 없이" },
    { Converted,      "프로세서로 색을 변환" },
    { OpenGl,         "항상 OpenGL로" },
    { NullCompressed, "이 파일은 영상 없이" },
};
// clang-format on

bool NeedsTransform(int kind) { return kind >= DirectDrawRgb && kind <= Rgb8; }

// The lists for discs and for replacements leave out the kinds that need the transform.
int KindInShortList(int row)
{
    constexpr int outsideRow = 6, lastRow = 8;
    // Rows 6 to 8 become Outside, Enhanced and EnhancedCustom: row 7 gives 14 + 7 - 6 = 15, which
    // is Enhanced. Rows before them are already the number of their kind.
    return row >= outsideRow && row <= lastRow ? Outside + row - outsideRow : row;
}

int KindForDisc(int chosen, int forDiscs)
{
    // 0 means that discs have no choice of their own and follow the general one. Kinds that need
    // the transform, and the null renderers beyond EnhancedCustom, give way to OverlayMixer: a
    // general choice of Rgb9 becomes that, while row 7 for discs stays Enhanced.
    const int kind = forDiscs > 0 ? KindInShortList(forDiscs) : chosen;
    return NeedsTransform(kind) || kind > EnhancedCustom ? OverlayMixer : kind;
}

std::shared_ptr<Filter> CreateRenderlessRenderer(int kind, bool forceRGB)
{
    if (kind == Outside)
        return CreateOverlayRenderer();
    if (kind == EnhancedCustom)
        return std::make_shared<TPresentingRenderer>(
            CLSID_EnhancedVideoRenderer, std::make_shared<TMeasuringPresenter>());
    const auto renderer = CreateMixingRenderer(kind == Renderless7);
    // The cast holds as long as CreateMixingRenderer gives its renderer a TPlainPresenter.
    // ForceRGB reaches no other kinds than Renderless7 and Renderless9.
    static_cast<TPlainPresenter&>(*renderer->Presenter).ForceRGB = forceRGB;
    return renderer;
}

// Null: this machine hasn't got it.
std::shared_ptr<Filter> CreateRenderer(int kind, bool forceRGB)
{
    switch (kind) {
    case Windowed7:
    case Windowed9:
        return CreateMixingRenderer(kind == Windowed7);
    case Renderless7:
    case Renderless9:
    case Outside:
    case EnhancedCustom:
        return CreateRenderlessRenderer(kind, forceRGB);
    case DirectDrawRgb:
    case DirectDrawOverlay:
        return CreateDirectDrawOutput();
    case OpenGl:
        return LoadExternalRendererDll();
    case Yuv7:
    case Rgb7:
    case Yuv9:
    case Rgb9:
    case Rgb8:
        // The pairs share a presenter: Yuv7 and Rgb7 give 0, Yuv9 and Rgb9 give 1, and Rgb8 gives
        // 2. Whether it gets YUV or RGB is settled in ConnectRenderer.
        return CreatePresenter((kind - Yuv7) / 2);
    case Enhanced:
        return CreateShapedRenderer();
    case NullUncompressed:
        return std::make_shared<TNullDecodedVideoRenderer>();
    case NullCompressed:
        return std::make_shared<TNullVideoRenderer>();
    default:
        // OldRenderer and OverlayMixer come here, and so does a number that is no kind.
        return std::make_shared<TPresentingRenderer>(CLSID_VideoRenderer, std::make_shared<TPlainPresenter>());
    }
}

std::shared_ptr<Filter> FindPictureEnd(const FilterGraph& graph)
{
    if (auto renderer = FindVideoRenderer(graph))
        return renderer;
    // Renderers that show nothing are looked for as well, or a file that was opened without a
    // picture could not get one later.
    for (const auto& filter : graph.Filters()) {
        if (Query<TNullVideoRenderer>(filter) || Query<TLeftoverVideoRenderer>(filter))
            return filter;
    }
    return nullptr;
}

// One set-up of the filters from the decoder down.
class TPictureWiring {
public:
    TPictureWiring(const TPicturePath& path, FilterGraph& graph, const TFilterContext& context)
        : path(path)
        , graph(graph)
        , context(context)
    {
    }

    std::shared_ptr<Filter> Run();

private:
    void TakeApart(const std::shared_ptr<Filter>& old);
    bool Decode();
    void SetUpright();
    void InsertVideoTransform();
    void RemoveTransform();
    bool ConnectRenderer(int kind);
    void ChooseReplacementRenderer();

    // These are references, so the plan, the graph and the context have to outlive the wiring. It
    // is made for a single Run.
    const TPicturePath& path;
    FilterGraph& graph;
    const TFilterContext& context;
    // Moves down the path as filters are added: from the pin that fed the old end, to the decoder,
    // to the upright filter. It stays above the transform, so that the transform can be dropped
    // again.
    OutputPin* from = nullptr;         // feeds the transform, or the renderer when there is none
    std::shared_ptr<Filter> transform; // its input is connected
};

std::shared_ptr<Filter> TPictureWiring::Run()
{
    const std::shared_ptr<Filter> old = FindPictureEnd(graph);
    // Without a connected renderer there is no pin to build from, and the graph stays as it is.
    if (!old || !Above(*old))
        return nullptr;
    TakeApart(old);
    // An unseen kind is tried before anything is decoded, as it may take the stream as it is
    // stored, which saves the decoder's work. If that fails, the usual way follows.
    if (kinds[size_t(path.Kind)].Frames == TRendererKind::Unseen && ConnectRenderer(path.Kind))
        return nullptr;
    if (Decode()) {
        SetUpright();
        InsertVideoTransform();
    }
    // The transform is returned only when both its sides are connected. Null means that the path
    // has none, not that it failed.
    if (transform && ConnectRenderer(path.Kind))
        return transform;
    RemoveTransform();
    // Without the transform, a kind that depends on it can't be used, so OverlayMixer takes its
    // place. Other kinds are tried again, now directly behind the decoder.
    const int plain = NeedsTransform(path.Kind) ? OverlayMixer : path.Kind;
    if (!ConnectRenderer(plain))
        ChooseReplacementRenderer();
    return nullptr;
}

void TPictureWiring::TakeApart(const std::shared_ptr<Filter>& old)
{
    from = Bypass(graph, *old, { videoTransform });
    // The old renderer lets go of the screen before it leaves the graph, so that the new one can
    // be given it.
    if (const auto target = Query<IPictureTarget>(old))
        target->SetScreen(nullptr);
    (void)graph.Remove(old);
}

// A null renderer may have taken the stream as it is stored. False: nothing decodes it.
bool TPictureWiring::Decode()
{
    if (PixelsOf(from->Type()) != AV_PIX_FMT_NONE)
        return true;
    // A renderer is put in for a moment, just to make the graph find a decoder. Once it is
    // connected, the pin above it is the decoder's output; that has to be read before the renderer
    // is removed, as the connection goes with it.
    const auto plain = std::make_shared<PictureRenderer>();
    (void)graph.Add(plain, kinds[OldRenderer].GraphName);
    const bool isDecoded = Connect(graph, *from, *plain);
    if (isDecoded)
        from = Above(*plain);
    (void)graph.Remove(plain);
    return isDecoded;
}

// The filter that turns pictures upright stays in the graph through later set-ups.
void TPictureWiring::SetUpright()
{
    const Orientation orientation = UprightFilter::StillNeededAt(*from);
    if (orientation == Orientation {})
        return;
    const auto upright = std::make_shared<UprightFilter>(orientation);
    (void)graph.Add(upright, "Upright Picture");
    // A filter that doesn't fit is taken out again, and the picture plays on unturned.
    if (Connect(graph, *from, *upright))
        from = &upright->Output();
    else
        (void)graph.Remove(upright);
}

void TPictureWiring::InsertVideoTransform()
{
    transform = path.MakeTransform ? path.MakeTransform(context) : nullptr;
    if (!transform)
        return;
    (void)graph.Add(transform, videoTransform);
    // Connected directly, so that no other filter comes between. On failure the field becomes null
    // again, which keeps its rule: a transform that is set has a connected input.
    if (Failed(graph.ConnectDirect(*from, *InputsOf(*transform).front())))
        RemoveTransform();
}

void TPictureWiring::RemoveTransform()
{
    if (transform)
        (void)graph.Remove(std::exchange(transform, nullptr));
}

bool TPictureWiring::ConnectRenderer(int kind)
{
    const std::shared_ptr<Filter> renderer = CreateRenderer(kind, path.ForceRGB);
    // OpenGl falls back to DirectDrawOverlay when its renderer can't be made. That call has
    // another kind, so it goes no deeper than once.
    if (!renderer)
        return kind == OpenGl && ConnectRenderer(DirectDrawOverlay);
    const TRendererKind& about = kinds[size_t(kind)];
    OutputPin& feeding = transform ? *OutputsOf(*transform).front() : *from;
    // The layout has to be chosen before the pins connect, since connecting settles the format.
    // Kinds marked AsDecoded take what the decoder gives.
    if (const auto own = Query<TTransformOutput>(renderer); own && about.Frames != TRendererKind::AsDecoded)
        own->ChooseLayout(feeding, about.Frames == TRendererKind::Yuv);
    (void)graph.Add(renderer, about.GraphName);
    // Behind the transform nothing may come between, while without it the graph may add a filter
    // that converts. A renderer that fails is removed, so the next attempt finds the same graph.
    const bool isConnected = transform ? Succeeded(graph.ConnectDirect(feeding, *InputsOf(*renderer).front()))
                                       : Connect(graph, feeding, *renderer);
    if (!isConnected)
        (void)graph.Remove(renderer);
    return isConnected;
}

void TPictureWiring::ChooseReplacementRenderer()
{
    const int row = path.Replacement;
    // Told before the attempts, so the notice comes whichever of them succeeds.
    if (path.NeedsReplacement)
        path.NeedsReplacement(context.Stop);
    // Row 0 means no chosen replacement, and OldRenderer is tried at once. After that, the graph
    // may look for a renderer by itself.
    if ((row > 0 && ConnectRenderer(KindInShortList(row))) || ConnectRenderer(OldRenderer))
        return;
    if (Succeeded(graph.Render(*from)))
        return;
    const auto nothing = std::make_shared<TLeftoverVideoRenderer>(); // the sound plays all the same
    (void)graph.Add(nothing, "Null Renderer");
    if (!Connect(graph, *from, *nothing))
        (void)graph.Remove(nothing);
}

bool UsesVideoTransform(const TPlayer& player)
{
    const TRendererOptions& options = player.Renderers->Options;
    if (player.Now.IsDisc && player.Options<TDvdOptions>().DVDNotuseVidTrans)
        return false;
    // FastestMode beats the type of transform: with both it and Always set, the answer is no. The
    // rules below count only for ByRules without FastestMode.
    if (options.FastestMode || options.VideoTransType != TRendererOptions::ByRules)
        return !options.FastestMode && options.VideoTransType == TRendererOptions::Always;
    const TNowPlaying& now = player.Now;
    const auto isIn = [](const QString& names, const QString& text) {
        const QStringList list = SplitNames(names);
        // Part of the text is enough, in upper or lower case: the name "avc" fits the code "AVC1".
        return std::any_of(
            list.begin(), list.end(), [&](const QString& name) { return text.contains(name, Qt::CaseInsensitive); });
    };
    const bool isWide = now.PictureSize.width() >= options.VideoNotUseWidth;
    const bool isHigh = now.PictureSize.height() >= options.VideoNotUseHeight;
    // With limits of 1920 and 1080, a picture of 1920 x 800 is wide but not high. It is large when
    // either is enough, but not when VideoNotUseOp is 1 and asks for both.
    const bool isLarge = options.VideoNotUseOp == 1 ? isWide && isHigh : isWide || isHigh;
    // One rule that fits is enough to do without the transform. A frame rate or size that isn't
    // known yet excludes nothing.
    const bool isExcluded = (options.UseVideoNotUseFCC && isIn(options.VideoNotUseFCC, now.VideoFourCC))
        || (options.UseVideoNotUseExt && isIn(options.VideoNotUseExt, ExtensionOfFile(now.FileName)))
        || (options.UseVideoNotUseFSP && now.FrameRate > 0
            && now.FrameRate >= QString(options.VideoNotUseFSP).toDouble())
        || (options.UseVideoNotUseRes && !now.PictureSize.isEmpty() && isLarge)
        || (options.UseVideoNotUseCap && !player.Subtitles->HasSubtitles());
    return !isExcluded;
}

} // namespace

const std::array<TRendererKind, 19>& TPicturePath::Kinds() { return kinds; }
std::span<const TOfferedKind> TPicturePath::OfferedKinds() { return offeredKinds; }

TPicturePath TPicturePath::Choose(const TPlayer& player, TMakeTransform make)
{
    const auto& options = player.Options<TPresenterOptions>();
    TPicturePath path;
    path.Kind = player.Renderers->Options.VideoRenderDevice;
    if (player.Now.IsDisc)
        path.Kind = KindForDisc(path.Kind, player.Options<TGraphOptions>().DVDVideoDevice);
    // Comes after the choice for discs, so that a hidden picture wins over both that and the
    // general one.
    if (player.Renderers->HidesPicture())
        path.Kind = NoPicture;
    // Left empty otherwise, which InsertVideoTransform takes as a path without a transform.
    if (UsesVideoTransform(player))
        path.MakeTransform = std::move(make);
    // A YUV target counts for Renderless9 alone, the mixer mode for every kind. Either of them, or
    // FastestMode, switches the forced RGB off.
    const bool mixes = options.VMRMixerMode || (options.VMRYUVRenderTarget && path.Kind == Renderless9);
    path.ForceRGB = options.VMRForceRGB && !mixes && !player.Renderers->Options.FastestMode;
    path.Replacement = options.ReplaceOverlayMixerRen;
    path.NeedsReplacement = [&presentation = player.Renderers->Presentation](const std::stop_token& stop) {
        // Posted to the application object, so the notice doesn't run inside the wiring. The token
        // is copied along and asked when the notice arrives, since the item may have been given up
        // in between.
        Post(QCoreApplication::instance(), [&presentation, stop] {
            if (!stop.stop_requested()) // then the item is still wanted, and the player lives
                presentation.RendererWasReplaced();
        });
    };
    return path;
}

std::shared_ptr<Filter> TPicturePath::CreateVideoRenderer(FilterGraph& graph, const TFilterContext& context) const
{
    return TPictureWiring(*this, graph, context).Run();
}

void TPicturePath::GiveScreen(FilterGraph& graph, const std::shared_ptr<Screen>& screen)
{
    const std::shared_ptr<Filter> renderer = FindPictureEnd(graph);
    if (const auto target = Query<IPictureTarget>(renderer))
        target->SetScreen(screen);
    else if (renderer && screen)
        screen->Clear();
}

std::shared_ptr<TPresenter> TPicturePath::PresenterOf(const FilterGraph& graph)
{
    const std::shared_ptr<Filter> renderer = FindVideoRenderer(graph);
    if (const auto own = Query<TPresentingRenderer>(renderer))
        return own->Presenter;
    // A renderer from outside has no presenter of its own. Ours hangs in its callback, if that is
    // a TOverlayLayers; else the answer is null.
    const auto outside = Query<IOverlayRender>(renderer);
    const auto callback = std::dynamic_pointer_cast<TOverlayLayers>(outside ? outside->Callback() : nullptr);
    return callback ? callback->Presenter : nullptr;
}
