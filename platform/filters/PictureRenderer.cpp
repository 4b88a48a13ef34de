/*
 * Turns uncompressed samples into frames and hands them to a screen shortly before they are due.
 * Receive waits for a sample's stream time, tells the filter above how late it is and passes the
 * frame on through Show. Several threads use the screen, so screenLock guards it together with
 * heldAt and hasGiven. wantsNext ties a step to the stream: StepTo sets it when the screen has no
 * further picture and wakes the waiting Receive, whose Show clears it.
 */
#include "platform/filters/PictureRenderer.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

#include <cstdlib>

namespace {

// Pictures are handed to the screen this much before their time.
constexpr Time ahead = 60 * millisecond, leastAhead = 25 * millisecond; // some files state too high a rate
constexpr int mostAhead = 20; // pictures; a decoder that waits for a free one holds up every seek

} // namespace

Frame FrameOf(const SampleRef& sample)
{
    const MediaType& type = *sample->type;
    Frame frame;
    frame.format = PixelsOf(type);
    frame.matrix = SpaceOf(ColourOf(type));
    frame.range = RangeOf(ColourOf(type));
    frame.transfer = TransferOf(ColourOf(type));
    frame.size = PictureSizeOf(type);
    frame.owner = sample;
    const auto* bitmap = BitmapOf(type);
    const int height = std::abs(bitmap->biHeight);
    if (const auto* planes = sample->Planes()) {
        for (size_t i = 0; i < planes->plane.size(); i++) {
            frame.plane[i] = reinterpret_cast<const uint8_t*>(planes->plane[i].rows);
            frame.pitch[i] = int(planes->plane[i].pitch);
        }
        if (const auto* source = dynamic_cast<const FrameSource*>(planes->source.get()))
            frame.chroma = source->frame->chroma_location;
    } else {
        // biWidth counts the stored row, which may be wider than the visible picture. NV12 of 1920
        // x 1080 needs 3110400 bytes; a shorter sample gives a frame without planes, which Receive
        // and ShowStill pass over.
        const int needed = av_image_get_buffer_size(frame.format, bitmap->biWidth, height, 1);
        auto bytes = sample->Data();
        if (needed <= 0 || bytes.size() < size_t(needed))
            return {};
        uint8_t* plane[4] = {};
        av_image_fill_arrays(
            plane, frame.pitch, reinterpret_cast<uint8_t*>(bytes.data()), frame.format, bitmap->biWidth, height, 1);
        std::copy(std::begin(plane), std::end(plane), frame.plane);
        if (bitmap->biCompression == BI_RGB && bitmap->biHeight > 0) { // the lowest row comes first
            // With 1080 rows and a pitch of 7680, the plane starts 1079 * 7680 bytes further on
            // and the pitch becomes -7680, so going down the picture goes backwards in memory.
            frame.plane[0] += ptrdiff_t(frame.pitch[0]) * (height - 1);
            frame.pitch[0] = -frame.pitch[0];
        }
    }
    // YV12 stores V before U, and the pitches have to move with their planes.
    if (type.subtype == MEDIASUBTYPE_YV12) {
        std::swap(frame.plane[1], frame.plane[2]);
        std::swap(frame.pitch[1], frame.pitch[2]);
    }
    return frame;
}

PictureRenderer::PictureRenderer()
    : RendererFilter("VMR Input0")
{
}

PictureRenderer::~PictureRenderer() = default;

// ---- what it shows --------------------------------------------------------------------------------

bool PictureRenderer::AcceptsInput(const MediaType& type) const
{
    return PixelsOf(type) != AV_PIX_FMT_NONE && BitmapOf(type) && !PictureSizeOf(type).isEmpty();
}

// The news waits for the picture: who hears it asks the pins, which don't have the type yet.
Result PictureRenderer::SetInputType(const MediaType& type)
{
    const MediaType before = Input().Type();
    // Gathered with |=, so that a second type before the next picture doesn't wipe out a change
    // that hasn't been reported yet.
    isSizeNew |= PictureSizeOf(before) != PictureSizeOf(type) || AspectOf(before) != AspectOf(type);
    return S_OK;
}

QSize PictureRenderer::VideoSize() const { return PictureSizeOf(Input().Type()); }
QSize PictureRenderer::PreferredAspectRatio() const { return AspectOf(Input().Type()); }
Time PictureRenderer::AvgTimePerFrame() const { return FrameTimeOf(Input().Type()); }

QRect PictureRenderer::DestinationPosition() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->Place() : QRect();
}

Result PictureRenderer::SetDestinationPosition(const QRect& newPlace)
{
    if (const auto shown = CurrentScreen())
        shown->SetPlace(newPlace);
    return S_OK;
}

Result PictureRenderer::GetCurrentImage(QImage& image) const
{
    const auto shown = CurrentScreen();
    if (!shown)
        return E_FAIL;
    image = shown->Grab();
    return image.isNull() ? E_FAIL : S_OK;
}

std::shared_ptr<Screen> PictureRenderer::CurrentScreen() const
{
    std::lock_guard hold(screenLock);
    return screen;
}

void PictureRenderer::SetScreen(std::shared_ptr<Screen> newScreen)
{
    std::lock_guard hold(screenLock);
    if (newScreen == screen)
        return;
    LeaveScreen();
    screen = std::move(newScreen);
    hasGiven = false;
}

SampleRef PictureRenderer::ShownSample() const
{
    std::lock_guard hold(screenLock);
    return OnScreen();
}

SampleRef PictureRenderer::OnScreen() const
{
    // The cast from void holds only because Show and ShowStill give the screen frames made by
    // FrameOf, whose owner is a Sample. hasGiven rules out what another film has left there.
    const std::shared_ptr<const void> owner = screen && hasGiven ? screen->Shown().owner : nullptr;
    return std::const_pointer_cast<Sample>(std::static_pointer_cast<const Sample>(owner));
}

void PictureRenderer::ShowStill(SampleRef sample, const SampleRef& before)
{
    const Frame frame = FrameOf(sample);
    std::lock_guard hold(screenLock);
    // Comparing and showing happen under one lock, so no newer picture from Show can come in
    // between and be replaced by an older one.
    if (!frame.plane[0] || !screen || OnScreen() != before)
        return;
    hasGiven = true;
    screen->Show(frame, Screen::atOnce);
}

// Nothing of this film waits on it any more, and the next one finds it running.
void PictureRenderer::LeaveScreen()
{
    // Both callers hold screenLock. After the flush no held picture is left to move, so the screen
    // resumes with a shift of 0.
    const Time before = std::exchange(heldAt, 0);
    if (!screen)
        return;
    screen->Flush();
    if (before)
        screen->Resume(0);
}

void PictureRenderer::Show(const Frame& frame, Time due)
{
    std::unique_lock hold(screenLock);
    const bool wasWanted = wantsNext;
    hasGiven = screen != nullptr;
    if (screen)
        screen->Show(frame, wasWanted ? Screen::atOnce : due);
    wantsNext = false; // only now: who waits for the step finds its picture there
    hold.unlock();
    if (FilterGraph* graph = Graph(); graph && wasWanted)
        graph->LookAgain();
}

// ---- states ---------------------------------------------------------------------------------------

Result PictureRenderer::Pause()
{
    const bool ran = GetState() == State::Running;
    if (std::lock_guard hold(screenLock); ran && screen) {
        heldAt = MachineTimeOf(0);
        screen->Hold();
    }
    return RendererFilter::Pause();
}

Result PictureRenderer::Run(Time start)
{
    const Result result = RendererFilter::Run(start);
    std::lock_guard hold(screenLock);
    // The base class has set the new start by now. If the held pictures were given a start at 100
    // s and the film goes on with one at 105 s, they move by 5 s.
    if (const Time before = std::exchange(heldAt, 0); before && screen)
        screen->Resume(MachineTimeOf(0) - before);
    return result;
}

void PictureRenderer::StepTo(Time streamTime)
{
    {
        std::lock_guard hold(screenLock);
        // If the screen still holds a picture, the step is done here. Else Receive has to bring
        // one, and IsReady stays false until Show has given it.
        wantsNext = !screen || !screen->ShowNext();
    }
    if (wantsNext)
        Wake();
    else // its layers have the time at which it would have been due
        PictureComes(Input().SegmentStart() + Time(double(streamTime) * Input().Rate()), Screen::atOnce);
}

// ---- the stream -----------------------------------------------------------------------------------

Result PictureRenderer::Receive(SampleRef sample)
{
    const Frame frame = FrameOf(sample);
    if (!frame.plane[0])
        return S_OK;
    if (FilterGraph* graph = Graph(); graph && std::exchange(isSizeNew, false))
        graph->Notify({ EC_VIDEO_SIZE_CHANGED, frame.size.width() | frame.size.height() << 16 });
    const std::optional<Time> start = sample->start;
    const Time frameTime = AvgTimePerFrame();
    lastEnd = sample->stop.value_or(start.value_or(lastEnd) + frameTime);
    sample.reset();

    // With a segment start of 60 s and a rate of 2, a stream time of 1.5 s is the position 63 s.
    const Time position = Input().SegmentStart() + Time(double(start.value_or(0)) * Input().Rate());
    const bool isFirst = !std::exchange(hasShown, true);
    const bool isPaused = GetState() != State::Running;
    const auto showHere = [&] {
        PictureComes(position, Screen::atOnce);
        Show(frame, Screen::atOnce);
        SetReady();
        return S_OK;
    };
    if (isFirst && isPaused && CurrentScreen()) // a paused graph shows where it stands
        return showHere();
    SetReady(); // a screen may be given before it runs
    // At 25 pictures a second and normal rate, 20 pictures make 800 ms, which is cut to 60 ms; at
    // a stated 1000 they make 20 ms, raised to 25 ms.
    const Time room = frameTime > 0 ? Time(mostAhead * double(frameTime) / Input().Rate()) : ahead;
    const Time from = start ? *start - std::clamp(room, leastAhead, ahead) : Screen::atOnce;
    if (!WaitForStreamTime(from, [this] { return wantsNext.load(); }))
        return S_FALSE;
    if (wantsNext)
        return showHere();
    if (!start) {
        Show(frame, Screen::atOnce);
        return S_OK;
    }
    const Time due = MachineTimeOf(*start);
    if (OutputPin* above = Input().Peer())
        above->Lateness(MachineTime() - due);
    PictureComes(position, due);
    Show(frame, due);
    return S_OK;
}

void PictureRenderer::EndOfStream()
{
    // No further picture comes to fulfil a step, and IsReady would go on saying false.
    wantsNext = false;
    (void)WaitForStreamTime(lastEnd);
}

void PictureRenderer::Reset()
{
    {
        std::lock_guard hold(screenLock);
        LeaveScreen();
    }
    // The next picture counts as the first again, so a paused graph with a screen shows it without
    // waiting.
    hasShown = wantsNext = false;
    lastEnd = 0;
}
