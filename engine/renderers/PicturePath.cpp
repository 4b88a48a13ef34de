#include "engine/renderers/PicturePath.h"

#include "engine/CurrentSubtitles.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/text/FileName.h"

namespace {

constexpr auto videoTransform = "VTL Video Transform";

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

bool UsesVideoTransform(const TPlayer& player)
{
    const TRendererOptions& options = player.Renderers->Options;
    if (options.FastestMode || options.VideoTransType != TRendererOptions::ByRules)
        return !options.FastestMode && options.VideoTransType == TRendererOptions::Always;
    const TNowPlaying& now = player.Now;
    const auto isIn = [](const QString& names, const QString& text) {
        const QStringList list = SplitNames(names);
        return std::any_of(
            list.begin(), list.end(), [&](const QString& name) { return text.contains(name, Qt::CaseInsensitive); });
    };
    const bool isWide = now.PictureSize.width() >= options.VideoNotUseWidth;
    const bool isHigh = now.PictureSize.height() >= options.VideoNotUseHeight;
    const bool isLarge = options.VideoNotUseOp == 1 ? isWide && isHigh : isWide || isHigh;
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

TPicturePath TPicturePath::Choose(const TPlayer& player, TMakeTransform make)
{
    const TRendererKind& kind = kinds[size_t(player.Renderers->Options.VideoRenderDevice)];
    return { &kind, UsesVideoTransform(player) ? std::move(make) : nullptr };
}

std::shared_ptr<Filter> TPicturePath::CreateVideoRenderer(FilterGraph& graph, const TFilterContext& context) const
{
    std::shared_ptr<Filter> renderer = FindVideoRenderer(graph);
    OutputPin* from = renderer ? Bypass(graph, *renderer, videoTransform) : nullptr;
    if (!from)
        return nullptr;
    const auto* current = dynamic_cast<const TMyVideoRenderer*>(renderer.get());
    if (!current || &current->Kind != Kind) {
        const auto chosen = std::make_shared<TMyVideoRenderer>(*Kind);
        (void)graph.Disconnect(*from);
        (void)graph.Add(chosen, Kind->GraphName);
        if (Connect(graph, *from, *chosen)) {
            (void)graph.Remove(renderer);
            renderer = chosen;
        } else { // it can't show this film: the old one does
            (void)graph.Remove(chosen);
        }
    }
    const auto transform = MakeTransform ? MakeTransform(context) : nullptr;
    return ConnectThrough(graph, *from, transform, videoTransform, *renderer) ? transform : nullptr;
}

void TPicturePath::GiveScreen(FilterGraph& graph, const std::shared_ptr<Screen>& screen)
{
    const std::shared_ptr<Filter> renderer = FindVideoRenderer(graph);
    const auto* own = dynamic_cast<const TMyVideoRenderer*>(renderer.get());
    if (const auto target = Query<IPictureTarget>(renderer))
        target->SetScreen(own && own->Kind.Frames == TRendererKind::Unseen ? nullptr : screen);
}
