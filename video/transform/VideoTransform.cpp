#include "video/transform/VideoTransform.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/graph/FilterGraph.h"
#include "video/transform/FrameMaker.h"
#include "video/transform/StillTimer.h"
#include "video/transform/TextLayer.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

// Besides those that wait on the screen, the decoder's pictures are kept until theirs has left it. Buffers are only
// made when they are needed.
constexpr int inputBuffers = 32;

// To the beginning of a picture, so that no rounding leads to a neighbour.
constexpr Time placeMargin = millisecond / 2;

class TVideoTransformInputPin : public TransformInput {
public:
    using TransformInput::TransformInput;
    std::shared_ptr<Allocator> OwnAllocator() override { return std::make_shared<Allocator>(inputBuffers, 0); }
};

std::shared_ptr<IShownPicture> ScreenBehind(const OutputPin& output)
{
    InputPin* renderer = output.Peer();
    return renderer ? Query<IShownPicture>(&renderer->filter) : nullptr;
}

// A filter that works in place hands on what the decoder took from the pool between them, so the smallest one counts.
int FewestBuffers(InputPin& pictures)
{
    int fewest = pictures.Pool()->Count();
    for (Pin* pin : pictures.Peer()->filter.Pins()) {
        if (!pin->IsOutput() && pin->IsConnected() && PixelsOf(pin->Type()) != AV_PIX_FMT_NONE)
            fewest = std::min(fewest, FewestBuffers(static_cast<InputPin&>(*pin)));
    }
    return fewest;
}

} // namespace

// A picture that has gone to the renderer, and what was made of it.
struct TVideoTransform::TPassed {
    SampleRef Input;
    Time Position = 0; // in the media
    Time Began = 0;    // earlier, where a seek led into the middle of it
    std::weak_ptr<Sample> Output;
    std::shared_ptr<IShownPicture> Renderer;

    // Guarded by frameLock.
    TPlan Plan;
    TOverlayScene Scene;     // for who grabs it
    TOverlayScene Drawn;     // the part that was drawn into it
    bool IsOutdated = false; // although plan and scene are the same

    std::atomic<bool> IsDelivered = false;
};

TVideoTransform::TVideoTransform(
    const TFilterContext& context, TTransformFlags flags, std::shared_ptr<const TPicturePlugIns> shared)
    : options(context.Options<TTransformOptions>())
    , outputs(context.Options<TOutputOptions>())
    , filters(context.Options<TVideoFilterSettings>())
    , flags(flags)
    , plugIns(shared ? std::move(shared) : std::make_shared<const TPicturePlugIns>())
    , overlays(std::make_unique<TOverlays>([this] { RedrawFrame(); }))
    , leavesRowsAlone(filters.DeInterlace != 0)
    , maker(std::make_unique<TFrameMaker>())
    , repaintTimer(std::make_unique<TStillTimer>([this] { return RepaintStill(); }))
{
    UsePins(std::make_unique<TVideoTransformInputPin>(*this, "XForm In"),
        std::make_unique<TransformOutput>(*this, "XForm Out"));
}

TVideoTransform::~TVideoTransform() = default;

// ---- for the player -------------------------------------------------------------------------------

TTransformFacts TVideoTransform::Facts() const
{
    const MediaType in = Input().Type(), out = Output().Type();
    TTransformFacts facts;
    facts.InputFormat = LayoutName(in);
    facts.InputSize = filters.RotateImage ? PictureSizeOf(in).transposed() : PictureSizeOf(in);
    facts.OutputFormat = LayoutName(out);
    facts.OutputSize = PictureSizeOf(out);
    if (const auto* bitmap = BitmapOf(out)) {
        facts.OutputStride = bitmap->biWidth;
        facts.OutputBits = bitmap->biBitCount;
    }
    std::lock_guard hold(lock);
    facts.Video = video.isNull() ? QRect({}, facts.OutputSize) : video;
    facts.Frames = frames;
    facts.Passed = framesPassed;
    return facts;
}

TOverlays& TVideoTransform::Overlays() { return *overlays; }

void TVideoTransform::SetCaptionSource(std::shared_ptr<ICaptionSource> source)
{
    std::unique_lock hold(lock);
    captions.swap(source);
    const bool isNew = captions != source;
    hold.unlock();
    if (isNew)
        RedrawFrame();
}

void TVideoTransform::SetHasCaptions(bool has)
{
    if (hasCaptions.exchange(has) != has)
        RedrawFrame();
}

void TVideoTransform::RedrawFrame()
{
    if (IsStill())
        repaintTimer->Wake();
    else
        AskRestingSource();
}

void TVideoTransform::ShowStillAgain()
{
    {
        std::scoped_lock hold(frameLock, lock);
        for (const auto& picture : passed)
            picture->IsOutdated = true;
    }
    RedrawFrame();
}

// Nothing comes soon that would be drawn anew: the film is paused or over, a song shows its cover, or a disc its menu.
bool TVideoTransform::IsStill() const
{
    return GetState() == State::Paused || (GetState() == State::Running && (hasStreamEnded || IsSlow())) || restsAtEnd
        || IsWaiting();
}

bool TVideoTransform::IsSlow() const
{
    constexpr Time soon = 300 * millisecond;
    return gap > soon;
}

// Then a seek for its sake would only interrupt the sound.
bool TVideoTransform::ComesSoon() const
{
    constexpr Time shortWait = 3 * second / 2;
    return GetState() == State::Running && !hasStreamEnded && gap < shortWait;
}

bool TVideoTransform::IsWaiting() const
{
    constexpr Time longWait = second / 2;
    return GetState() == State::Running && !hasStreamEnded && !IsSlow() && lastMade
        && MachineTime() - lastMade > longWait;
}

void TVideoTransform::SetRestingSource(std::function<void()> deliverAgain)
{
    std::unique_lock hold(lock);
    const bool isFirst = !std::exchange(askSource, std::move(deliverAgain));
    hold.unlock();
    if (isFirst)
        AskRestingSource();
}

void TVideoTransform::AskRestingSource()
{
    std::unique_lock hold(lock);
    const auto ask = askSource;
    hold.unlock();
    if (ask)
        ask();
}

void TVideoTransform::Watch(TWatcher who, TWatch watch)
{
    {
        std::scoped_lock hold(frameLock, lock);
        for (const auto& picture : passed)
            picture->IsOutdated |= watch && who >= GrabPlain;
        maker->Watchers[who] = std::move(watch);
    }
    RedrawFrame();
}

bool TVideoTransform::GrabShown(bool isDrawn, const TWatch& watch)
{
    std::shared_ptr<TPassed> picture = OnScreen();
    if (std::lock_guard hold(lock); !picture)
        picture = passed.empty() ? last : passed.back();
    std::lock_guard hold(frameLock);
    if (!picture)
        return false;
    maker->Position = picture->Position;
    return maker->Show(picture->Input, picture->Plan, isDrawn ? picture->Scene : TOverlayScene(),
        [&](const TPlanarImage& image, TWatchedSample sample) {
            sample.Began = picture->Began;
            watch(image, sample);
        });
}

std::optional<Time> TVideoTransform::ShownPosition()
{
    const auto picture = OnScreen();
    return picture ? std::optional(picture->Position) : std::nullopt;
}

std::optional<Time> TVideoTransform::PlaceAfter(TStep step)
{
    (void)OnScreen();
    std::lock_guard hold(lock);
    if (passed.empty())
        return {};
    const TPassed& shown = *passed.front();
    if (step == Back)
        return std::max<Time>(shown.Began - placeMargin, 0);
    if (step == Stay || (passed.size() < 2 && hasStreamEnded))
        return shown.Began + placeMargin;
    return passed.size() < 2 ? std::nullopt : std::optional(passed[1]->Began + placeMargin);
}

bool TVideoTransform::LacksNext()
{
    (void)OnScreen();
    std::lock_guard hold(lock);
    if (!wasLate || passed.size() < 2)
        return false;
    const SampleProperties &shown = *passed[0]->Input, &next = *passed[1]->Input;
    const Time length = shown.stop.value_or(0) - shown.start.value_or(0);
    return next.start > shown.stop.value_or(0) + length / 2;
}

bool TVideoTransform::StepOn()
{
    const auto shown = OnScreen();
    const bool isSeen = shown && shown->Renderer->ShownSample();
    std::unique_lock hold(lock);
    if (!isSeen || passed.size() < 2)
        return false;
    const Time next = passed[1]->Began + placeMargin;
    hold.unlock();
    (void)Graph()->StepTo(next);
    return true;
}

// ---- types ----------------------------------------------------------------------------------------

bool TVideoTransform::AcceptsInput(const MediaType& type) const
{
    return IsInputAllowed(type, options, flags.AcceptCommonInputFormats)
        && (!forcesYV12 || type.subtype == MEDIASUBTYPE_YV12);
}

unsigned TVideoTransform::Revision() const
{
    return (options.Revision() + outputs.Revision() + filters.Revision() + plugIns->Revision()) * 2 + hasCaptions;
}

TFramePlan TVideoTransform::MakePlan(std::shared_ptr<const MediaType> input) const
{
    return { std::move(input),
        TTransformSettings(options, filters, flags, hasCaptions, plugIns->Current(), leavesRowsAlone),
        OutputLayouts(outputs) };
}

std::vector<MediaType> TVideoTransform::OutputTypes() const { return MakePlan(Input().SharedType()).Offers(); }

Result TVideoTransform::SetOutputType(const MediaType& type)
{
    TGeometry shown;
    shown.Output = PictureSizeOf(type);
    shown.Aspect = AspectOf(type);
    overlays->SetSize(shown.Output, shown.PixelShape());
    return S_OK;
}

Result TVideoTransform::Connected(Pin& pin)
{
    if (pin.IsOutput())
        return S_OK;
    if (const auto decoder = Query<IVideoDecoderObject>(&pin.ConnectedTo()->filter)) {
        decoder->SetLinked(true);
        std::lock_guard hold(lock);
        linkedDecoder = decoder;
    } else if (options.InputYV12 && options.ForceInputYV12) {
        // A decoder that has it is asked for it, and refused everything else from now on.
        const std::vector<MediaType> offered = pin.ConnectedTo()->Types();
        const auto type = std::ranges::find(offered, MEDIASUBTYPE_YV12, &MediaType::subtype);
        forcesYV12 = type != offered.end();
        if (forcesYV12 && pin.Type().subtype != MEDIASUBTYPE_YV12)
            Input().Pool()->Want(std::make_shared<MediaType>(*type));
    }
    return S_OK;
}

void TVideoTransform::Disconnected(Pin& pin)
{
    std::shared_ptr<IVideoDecoderObject> decoder;
    {
        std::scoped_lock hold(frameLock, lock);
        plan.reset();
        last.reset();
        restsAtEnd = false;
        if (!pin.IsOutput()) {
            decoder = std::exchange(linkedDecoder, {}).lock();
            forcesYV12 = false;
        }
    }
    if (decoder)
        decoder->SetLinked(false);
}

TVideoTransform::TPlan TVideoTransform::PlanFor(const std::shared_ptr<const MediaType>& input)
{
    const unsigned revision = Revision();
    std::lock_guard hold(frameLock);
    if (plan && planRevision == revision && (plan->Input == input || *plan->Input == *input))
        return plan;
    if (filters.DeInterlace == 0 || IsInterlaced(*input))
        leavesRowsAlone = false;
    auto made = std::make_shared<TFramePlan>(MakePlan(input));
    if (const InputPin* renderer = Output().Peer())
        made->ChooseAmongOffers(*renderer);
    planRevision = revision;
    return plan = made;
}

// ---- the stream -----------------------------------------------------------------------------------

Result TVideoTransform::StartStreaming()
{
    buffersAbove = Input().IsConnected() ? FewestBuffers(Input()) : inputBuffers;
    std::lock_guard hold(lock);
    last.reset();
    restsAtEnd = false;
    return S_OK;
}

TOverlayScene TVideoTransform::NextScene(const TFramePlan& plan, Time position)
{
    TOverlayScene scene = overlays->NextFrame(plan.Settings.CtrlMenuAlpha);
    std::unique_lock hold(lock);
    const auto source = captions;
    hold.unlock();
    if (source)
        scene.Captions = source->CaptionsAt(position, plan.CaptionArea());
    return scene;
}

// What the renderer lays over the picture needn't be drawn into it. Gives back what must be.
TOverlayScene TVideoTransform::LayOver(const TOverlayScene& scene, const TFramePlan& plan, bool atOnce)
{
    TOverlayScene drawn = scene;
    InputPin* renderer = Output().Peer();
    const auto layer = renderer ? Query<ITextLayer>(&renderer->filter) : nullptr;
    if (!layer)
        return drawn;
    TCaptionPicture laid;
    if (!plan.Settings.ScreenReverse) { // which turns them, too
        if (std::lock_guard hold(lock);
            std::ranges::none_of(maker->Watchers, [](const auto& watch) { return bool(watch); }))
            laid = std::exchange(drawn.Info, {}); // else a grabbed picture has it
        std::ranges::move(std::exchange(drawn.Texts, {}), std::back_inserter(laid));
    }
    layer->LayTexts(std::move(laid), plan.Geometry.Output, atOnce);
    return drawn;
}

void TVideoTransform::Lateness(Time by)
{
    lateBy = by;
    wasLate = wasLate || by > 0;
    TransformFilter::Lateness(by);
}

// Slow filters are spared the pictures that are due already. Only the time that they cost is made up for in this way.
bool TVideoTransform::IsLeftOut(const Sample& sample) const
{
    return sample.start && *sample.start > lastStart && *sample.start - lastStart < std::min(lateBy, 2 * filterTime);
}

TDecoderQuantisers TVideoTransform::QuantisersOfDecoder() const
{
    std::unique_lock hold(lock);
    const auto decoder = linkedDecoder.lock();
    hold.unlock();
    return decoder ? decoder->Quantisers() : TDecoderQuantisers {};
}

Result TVideoTransform::Receive(SampleRef sample)
{
    if (sample->preroll || IsLeftOut(*sample))
        return S_OK;
    if (!sample->type)
        sample->type = Input().SharedType();
    const auto picture = std::make_shared<TPassed>();
    picture->Input = std::move(sample);
    picture->Position = Input().SegmentStart() + Time(double(picture->Input->start.value_or(0)) * Input().Rate());
    picture->Began = picture->Position - Time(double(picture->Input->into) * Input().Rate());
    picture->Renderer = ScreenBehind(Output());
    picture->Plan = PlanFor(picture->Input->type);
    overlays->SetSize(picture->Plan->Geometry.Output, picture->Plan->Geometry.PixelShape());
    picture->Scene = NextScene(*picture->Plan, picture->Position);
    picture->Drawn = LayOver(picture->Scene, *picture->Plan, !picture->Input->start);
    const TFilterChoice& chosen = picture->Plan->Settings.Filters;
    TDecoderQuantisers quantisers = chosen.Settings ? QuantisersOfDecoder() : TDecoderQuantisers {};

    std::unique_lock hold(frameLock);
    maker->Passes().Quantisers = std::move(quantisers);
    maker->Position = picture->Position;
    const Time began = MachineTime();
    SampleRef output = maker->Make(picture->Input, picture->Plan, picture->Drawn, false);
    filterTime = chosen.HasWork() ? MachineTime() - began : 0;
    lastStart = picture->Input->start.value_or(0);
    lateBy = 0;
    hold.unlock();
    if (!output || (*output->type != *Output().SharedType() && Failed(Output().ChangeType(*output->type))))
        return S_OK; // one picture less

    picture->Output = output;
    Remember(picture);
    const Result result = Output().Deliver(std::move(output));
    picture->IsDelivered = true;
    if (GetState() == State::Paused || overlays->IsMoving()) // a paused film's first, or a text that will go
        RedrawFrame();
    return result;
}

void TVideoTransform::Remember(std::shared_ptr<TPassed> picture)
{
    // One buffer is always left to the decoder. Without a screen, only the next step needs them.
    const bool isShown = picture->Renderer && picture->Renderer->ShownSample();
    const auto most = size_t(std::min(isShown || GetState() != State::Running ? inputBuffers : 2, buffersAbove - 1));
    (void)OnScreen();
    std::lock_guard hold(lock);
    gap = askSource || passed.empty() ? 0 : picture->Position - passed.back()->Position;
    video = picture->Plan->Geometry.Video;
    frames++;
    framesPassed++;
    lastMade = askSource ? 0 : MachineTime();
    passed.push_back(std::move(picture));
    while (passed.size() > most)
        passed.pop_front();
}

// Forgets those before it. Where the screen shows a still, or nothing of this segment yet, it is the first.
std::shared_ptr<TVideoTransform::TPassed> TVideoTransform::OnScreen()
{
    std::lock_guard hold(lock);
    if (passed.empty() || !passed.front()->Renderer)
        return nullptr;
    if (const SampleRef shown = passed.front()->Renderer->ShownSample()) {
        const auto found = std::ranges::find(passed, shown, [](const auto& picture) { return picture->Output.lock(); });
        if (found != passed.end())
            passed.erase(passed.begin(), found);
    }
    return passed.front();
}

void TVideoTransform::NewSegment(Time start, Time stop, double rate)
{
    TransformFilter::NewSegment(start, stop, rate);
    const Time frameTime = FrameTimeOf(Input().Type());
    std::lock_guard hold(lock);
    frames = frameTime > 0 ? start / frameTime : 0;
}

void TVideoTransform::EndOfStream()
{
    hasStreamEnded = true;
    if (overlays->IsMoving()) // the last picture was no still yet when it asked for the next step
        RedrawFrame();
}

void TVideoTransform::Reset()
{
    const bool hadEnded = hasStreamEnded.exchange(false);
    wasLate = false;
    gap = lateBy = 0;
    std::scoped_lock hold(frameLock, lock);
    maker->Passes().Forget();
    if (hadEnded && GetState() == State::Stopped && !passed.empty()) {
        last = passed.back();
        restsAtEnd = true;
    }
    passed.clear();
}

// ---- while it is paused ---------------------------------------------------------------------------

Result TVideoTransform::Pause()
{
    const bool ran = GetState() == State::Running;
    const Result result = TransformFilter::Pause();
    if (ran)
        RedrawFrame();
    return result;
}

// What was changed meanwhile holds for the next picture too, which may have been made before.
Result TVideoTransform::Run(Time start)
{
    const Result result = TransformFilter::Run(start);
    if (IsSlow())
        RedrawFrame();
    return result;
}

// True: something fades, so it is to be called again.
bool TVideoTransform::RepaintStill()
{
    const auto renderer = ScreenBehind(Output());
    const SampleRef before = renderer ? renderer->ShownSample() : nullptr; // a step may bring the next one meanwhile
    auto picture = IsStill() ? OnScreen() : nullptr;
    if (std::lock_guard hold(lock); !picture && restsAtEnd)
        picture = last;
    if (!picture || !picture->IsDelivered)
        return false;
    const auto isCurrent = [&] { return IsStill() && picture == (passed.empty() ? last : passed.front()); };
    const TPlan now = PlanFor(picture->Input->type);
    TOverlayScene scene = NextScene(*now, picture->Position);
    TOverlayScene drawn = LayOver(scene, *now, true);

    std::lock_guard holdFrames(frameLock);
    const auto hasOtherSize = [&](const auto& made) {
        const TGeometry& before = made->Plan->Geometry;
        return *made->Plan->Input == *now->Input // else the stream has another size from there on
            && (now->Geometry.Output != before.Output || now->Geometry.Aspect != before.Aspect);
    };
    // Only the stream can tell the renderer of another size. A picture that waits there has told its own already.
    if (std::lock_guard hold(lock); hasOtherSize(picture) || std::ranges::any_of(passed, hasOtherSize)) {
        if (isCurrent() && !IsWaiting() && !ComesSoon()) {
            picture->IsDelivered = false;
            const bool goesOn = GetState() == State::Running && !hasStreamEnded;
            Graph()->Later([picture, goesOn, isPhoto = bool(askSource), isOver = bool(restsAtEnd)](FilterGraph& graph) {
                if (isOver && graph.GetState() == State::Stopped)
                    return (void)graph.Pause();      // it stands at its start
                if (goesOn && graph.Duration() <= 0) // a menu that began anew would mark no button
                    return (void)(picture->IsDelivered = true);
                if (!isPhoto)
                    return (void)graph.Seek(graph.Position());
                const State wanted = graph.GetState(); // a person may have gone on meanwhile
                if (wanted == State::Stopped)
                    return;
                (void)graph.Stop(); // it can't seek, and comes anew when it begins
                (void)(wanted == State::Running ? graph.Run() : graph.Pause());
            });
        }
        return false;
    }
    picture->Scene = std::move(scene);
    if (std::exchange(picture->IsOutdated, false) || now != picture->Plan || drawn != picture->Drawn) {
        maker->Position = picture->Position;
        const SampleRef still = maker->Make(picture->Input, now, drawn, true);
        picture->Plan = now;
        picture->Drawn = std::move(drawn);
        if (std::lock_guard hold(lock); still && isCurrent())
            picture->Renderer->ShowStill(still, before);
    }
    // The next one may have been made before, and would stay as long.
    if (std::lock_guard hold(lock); GetState() == State::Running && IsSlow()
        && std::ranges::any_of(passed, [&](const auto& made) { return made->Plan != now; }))
        return true;
    return overlays->IsMoving();
}
