#include "video/transform/FrameMaker.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/PictureRenderer.h"
#include "video/transform/VideoFilterSettings.h"

#include <cstring>

namespace {

// The renderer lets no more wait than are due soon, so this many are never taken.
constexpr int unlimited = 1 << 10;

struct TWorkingSource : SampleSource {
    std::shared_ptr<TPlanarImage> Picture;
};

Colour::Matrix MatrixOf(const MediaType& type, bool prefers709)
{
    const bool isNamed = StatedColourOf(type).matrix != Colour::Matrix::Unknown;
    return prefers709 && !isNamed ? Colour::Matrix::Bt709 : ColourOf(type).matrix;
}

bool IsPlanar(const MediaType& type) { return type.subtype == MEDIASUBTYPE_YV12 || type.subtype == MEDIASUBTYPE_IYUV; }

Frame SourceOf(const SampleRef& sample, const TFramePlan& plan)
{
    Frame frame = FrameOf(sample);
    frame.matrix = SpaceOf(plan.Shape.Colours);
    return frame;
}

// The same bytes under another type.
SampleRef Retyped(const SampleRef& input)
{
    auto sample = std::make_shared<Sample>();
    if (const SamplePlanes* planes = input->Planes()) {
        sample->SetPlanes(*planes);
    } else {
        sample->SetLength(input->Length());
        std::ranges::copy(input->Data(), sample->Data().begin());
    }
    return sample;
}

void ShiftColours(TPlanarImage& picture)
{
    for (uint8_t* row : { picture.PlaneU, picture.PlaneV }) {
        for (int y = 0; y < picture.ChromaHeight(); y++, row += picture.ChromaWidth())
            std::memmove(row, row + 1, size_t((picture.VisibleWidth - 1) / 2));
    }
}

} // namespace

// ---- the plan -------------------------------------------------------------------------------------

TFramePlan::TFramePlan(std::shared_ptr<const MediaType> input, const TTransformSettings& settings,
    const std::vector<TOutputLayout>& layouts)
    : Input(std::move(input))
    , Settings(settings)
    , Geometry(PlanGeometry(PictureSizeOf(*Input), AspectOf(*Input), settings.Geometry))
    , Shape { Geometry.Output, Geometry.Aspect, FFALIGN(Geometry.Output.width(), settings.RowAlignment),
        { MatrixOf(*Input, settings.REC709), false, ColourOf(*Input).light } }
    , layouts(layouts)
{
}

std::optional<MediaType> TFramePlan::UntouchedType() const
{
    if (TFramePath::HasWork(Geometry, Settings) || Settings.ScreenReverse || Settings.GeFYV12Fix
        || IsOutputSwitchedOff(*Input, layouts))
        return {};
    MediaType type = *Input;
    if (const Colour own = ColourOf(type); own.matrix != Shape.Colours.matrix) {
        auto* header = type.Edit<VideoInfoHeader2>();
        if (!header)
            return {};
        header->dwControlFlags = ControlFlagsFor({ Shape.Colours.matrix, own.fullRange, own.light });
    }
    return type;
}

std::vector<MediaType> TFramePlan::Offers() const
{
    std::vector<MediaType> types;
    if (const auto untouched = UntouchedType())
        types.push_back(*untouched);
    for (const TOutputLayout& layout : layouts)
        types.push_back(OutputType(layout, Shape, *Input));
    return types;
}

void TFramePlan::ChooseAmongOffers(const InputPin& renderer)
{
    if (const auto type = UntouchedType(); type && renderer.Accepts(*type))
        Untouched = *type == *Input ? Input : std::make_shared<MediaType>(*type);
    for (auto layout = layouts.begin(); layout != layouts.end() && !Worked; ++layout) {
        if (MediaType type = OutputType(*layout, Shape, *Input); renderer.Accepts(type))
            Worked = std::make_shared<MediaType>(std::move(type));
    }
}

// ---- working pictures -----------------------------------------------------------------------------

// Working pictures come back, on any thread, when they have left the screen.
class TFrameMaker::TPool : public std::enable_shared_from_this<TPool> {
public:
    TWorking Get(const TPictureShape& shape)
    {
        idleFrames = 0;
        std::unique_ptr<TPlanarImage> picture;
        for (std::lock_guard hold(lock); !picture && !free.empty(); free.pop_back()) {
            if (VisibleSize(*free.back()) == shape.Size && free.back()->Width == shape.Stride)
                picture = std::move(free.back());
        }
        if (!picture)
            picture = MakePlanar(shape.Size, shape.Stride);
        return { picture.release(), [pool = shared_from_this()](TPlanarImage* returned) {
                    std::lock_guard hold(pool->lock);
                    pool->free.emplace_back(returned);
                } };
    }

    // For each frame that needs none. They are kept over the gap between two captions.
    void ShrinkWhenIdle()
    {
        constexpr int framesKept = 300;
        if (++idleFrames != framesKept)
            return;
        std::lock_guard hold(lock);
        free.clear();
    }

private:
    int64_t idleFrames = 0;
    std::mutex lock; // guards what follows
    std::vector<std::unique_ptr<TPlanarImage>> free;
};

// ---- frames ---------------------------------------------------------------------------------------

TFrameMaker::TFrameMaker()
    : workingPictures(std::make_shared<TPool>())
    , buffers(std::make_shared<Allocator>(unlimited, 0))
{
    buffers->Open();
}

SampleRef TFrameMaker::Make(
    const SampleRef& input, const std::shared_ptr<const TFramePlan>& plan, const TOverlayScene& scene, bool isStill)
{
    if (!isStill)
        still = {};
    if (!plan->Settings.Filters.Settings)
        path.Passes.Release();
    const bool isLeftAlone = scene.IsEmpty() && !IsWatched(isStill);
    if (isLeftAlone && plan->Untouched) {
        blender.EndFrame();
        workingPictures->ShrinkWhenIdle();
        if (*plan->Untouched == *input->type)
            return input;
    } else if (!plan->Worked) {
        return nullptr;
    }

    SampleRef output;
    if (isLeftAlone && plan->Untouched) {
        output = Retyped(input);
    } else if (isLeftAlone && !IsPlanar(*plan->Worked) && !TFramePath::HasWork(plan->Geometry, plan->Settings)) {
        output = Converted(SourceOf(input, *plan), *plan); // 4:2:0 on the way would only lose colours
    } else {
        TWorking working = workingPictures->Get(plan->Shape);
        if (!(isStill ? ProcessStill(input, plan, *working) : Process(input, *plan, *working, false)))
            return nullptr;
        const TWatchedSample sample = Describe(*input, *plan, isStill);
        TellAsSeen(TVideoTransform::GrabPlain, *working, sample, { .Flipped = plan->Settings.ScreenReverse });
        DrawOverlays(*working, scene, *plan, sample);
        output = DeliverFrame(std::move(working), *plan);
    }
    if (output) {
        static_cast<SampleProperties&>(*output) = *input;
        output->syncPoint = true;
        output->type = isLeftAlone && plan->Untouched ? plan->Untouched : plan->Worked;
    }
    return output;
}

bool TFrameMaker::Show(const SampleRef& input, const std::shared_ptr<const TFramePlan>& plan,
    const TOverlayScene& scene, const TVideoTransform::TWatch& watch)
{
    const TWorking working = workingPictures->Get(plan->Shape);
    if (!ProcessStill(input, plan, *working))
        return false;
    TWatchedSample sample = Describe(*input, *plan, true);
    sample.HasCaptions = !scene.Captions.empty();
    if (scene.Info.empty() && scene.Captions.empty() && !TFramePath::HasWork(plan->Geometry, plan->Settings))
        sample.Decoded = std::make_shared<Frame>(SourceOf(input, *plan));
    blender.Blend(scene.Info, *working, plan->Shape.Colours);
    blender.Blend(scene.Captions, *working, plan->Shape.Colours);
    watch(AsSeen(*working, sample, { .Flipped = plan->Settings.ScreenReverse }), sample);
    return true;
}

TWatchedSample TFrameMaker::Describe(const Sample& input, const TFramePlan& plan, bool isStill) const
{
    const bool keepsFields = plan.Geometry.ChangesNothing() && !plan.Settings.Filters.Deinterlaces;
    return { input, Position, plan.Shape.Colours.matrix, plan.CaptionArea(), false, isStill, nullptr, keepsFields };
}

bool TFrameMaker::IsWatched(bool isStill) const
{
    const auto first = Watchers.begin() + (isStill ? TVideoTransform::GrabPlain : 0);
    return std::any_of(first, Watchers.end(), [](const auto& watch) { return bool(watch); });
}

void TFrameMaker::Tell(TVideoTransform::TWatcher who, const TPlanarImage& picture, const TWatchedSample& sample) const
{
    try {
        if (Watchers[who])
            Watchers[who](picture, sample);
    } catch (const std::exception& error) { // the film goes on
        qWarning("A picture could not be handed on: %s", error.what());
    }
}

void TFrameMaker::TellAsSeen(
    TVideoTransform::TWatcher who, const TPlanarImage& picture, TWatchedSample sample, TOrientation turn)
{
    if (Watchers[who])
        Tell(who, AsSeen(picture, sample, turn), sample);
}

const TPlanarImage& TFrameMaker::AsSeen(const TPlanarImage& picture, TWatchedSample& sample, TOrientation turn)
{
    if (turn == TOrientation {})
        return picture;
    PlacePlanes(ViewOf(picture), turn, KeepPlanar(turned, VisibleSize(picture)), {});
    sample.KeepsFields = sample.KeepsFields && !turn.Flipped;
    sample.Decoded = nullptr;
    return *turned;
}

bool TFrameMaker::Process(const SampleRef& input, const TFramePlan& plan, TPlanarImage& working, bool isStill)
{
    const Frame source = SourceOf(input, plan);
    TFramePath::TCapture capture;
    if (!isStill && Watchers[TVideoTransform::CapturePlain]) {
        capture = [&](const TPlanarImage& picture) {
            TWatchedSample sample = Describe(*input, plan, false);
            sample.KeepsFields = plan.Geometry.ChangesNothing();               // no filter has seen it
            if (const TGeometry& geometry = plan.Geometry; geometry.Resizes) { // it is seen before that
                sample.KeepsFields = geometry.Orientation == TOrientation {};
                const QSizeF shown(geometry.Video.width() * geometry.PixelShape(), geometry.Video.height());
                sample.Area = { geometry.Input, QRect({}, geometry.Input),
                    shown.width() / geometry.Input.width() * geometry.Input.height() / shown.height() };
            }
            // No filter has seen it, but this one turns the film, as flips do.
            const auto& filters = plan.Settings.Filters.Settings;
            const bool isMirrored = filters && filters->ChangeLRFilter;
            TellAsSeen(TVideoTransform::CapturePlain, picture, sample,
                { .Mirrored = isMirrored, .Flipped = plan.Settings.ScreenReverse });
        };
    }
    return source.plane[0]
        && path.ProcessFrame(source, IsInterlaced(*plan.Input), plan.Geometry, plan.Settings, working, capture);
}

bool TFrameMaker::ProcessStill(
    const SampleRef& input, const std::shared_ptr<const TFramePlan>& plan, TPlanarImage& working)
{
    if (still.Of.lock() == input && still.Plan == plan) {
        CopyYV12ImagePlanes(*still.Picture, working, true, true, true);
        return true;
    }
    path.Passes.Forget(); // the filters have seen this picture, and some after it
    if (!Process(input, *plan, working, true))
        return false;
    still = { input, plan, MakePlanar(plan->Shape.Size, plan->Shape.Stride) };
    CopyYV12ImagePlanes(working, *still.Picture, true, true, true);
    return true;
}

void TFrameMaker::DrawOverlays(
    TPlanarImage& working, const TOverlayScene& scene, const TFramePlan& plan, TWatchedSample sample)
{
    const Colour& colours = plan.Shape.Colours;
    blender.Blend(scene.Info, working, colours);
    blender.Blend(scene.Captions, working, colours);
    sample.HasCaptions = !scene.Captions.empty();
    const TOrientation turn { .Flipped = plan.Settings.ScreenReverse };
    if (!sample.IsStill)
        TellAsSeen(TVideoTransform::CaptureDrawn, working, sample, turn);
    blender.Blend(scene.PanelImage, working, colours);
    Tell(TVideoTransform::GrabDrawnForWindow, working, sample);
    TellAsSeen(TVideoTransform::GrabDrawn, working, sample, turn);
    blender.Blend(scene.Texts, working, colours);
    blender.Blend(scene.Controls, working, colours);
    blender.EndFrame();
}

SampleRef TFrameMaker::DeliverFrame(TWorking working, const TFramePlan& plan)
{
    Frame view = ViewOf(*working, SpaceOf(plan.Shape.Colours));
    if (!IsPlanar(*plan.Worked))
        return Converted(view, plan);
    if (plan.Settings.GeFYV12Fix)
        ShiftColours(*working);
    if (plan.Settings.ScreenReverse)
        view = UpsideDown(view);

    SamplePlanes planes;
    for (int i = 0; i < 3; i++) {
        const int from = i && plan.Worked->subtype == MEDIASUBTYPE_YV12 ? 3 - i : i;
        planes.plane[size_t(i)] = { reinterpret_cast<const std::byte*>(view.plane[from]), view.pitch[from],
            std::abs(view.pitch[from]), i ? working->ChromaHeight() : working->Height };
    }
    auto source = std::make_shared<TWorkingSource>();
    source->Picture = std::move(working);
    planes.source = std::move(source);
    auto sample = std::make_shared<Sample>();
    sample->SetPlanes(std::move(planes));
    return sample;
}

SampleRef TFrameMaker::Converted(const Frame& picture, const TFramePlan& plan)
{
    if (!picture.plane[0])
        return nullptr;
    SampleRef sample = buffers->Get();
    sample->type = plan.Worked;
    sample->SetLength(plan.Worked->sampleSize);
    const Frame from = plan.Settings.ScreenReverse ? UpsideDown(picture) : picture;
    return converter.Convert(from, FrameOf(sample), plan.Settings.HQYV12RGB) ? sample : nullptr;
}
