// Playing: the thread of the graph, its orders and its time. FilterGraphWiring.cpp holds the building.
#include "platform/graph/FilterGraph.h"

#include "platform/text/Log.h"
#include "platform/threads/Unfinished.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// From the command to the first sound: what a device needs to have it in time.
constexpr Time startLead = 60 * millisecond;

// A renderer that gets nothing for so long doesn't hold up the others.
constexpr auto patience = 3s;

// While a key is held, each key frame is seen before another place is looked for, if it comes in time.
constexpr auto keyFramePatience = 250ms;

Unfinished& parting = *new Unfinished; // graphs that were let go

} // namespace

FilterGraph::FilterGraph()
    : connector(PlainConnector())
    , worker([this] { Work(); })
{
}

FilterGraph::~FilterGraph()
{
    {
        std::lock_guard hold(orderLock);
        isEnding = true;
        orders.clear();
    }
    ordersChanged.notify_all();
    worker.join();
    DoStop();
    for (const auto& filter : Filters())
        (void)Remove(filter);
}

// ---- orders ---------------------------------------------------------------------------------------

void FilterGraph::Give(Order order)
{
    if (std::this_thread::get_id() == worker.get_id()) {
        order.work();
        return;
    }
    {
        std::lock_guard hold(orderLock);
        if (order.isSeek && !orders.empty() && orders.back().isSeek)
            orders.back() = std::move(order);
        else
            orders.push_back(std::move(order));
    }
    ordersChanged.notify_all();
}

// What is to be done next: an order, or what the renderers and sources call for. Empty work: the end.
FilterGraph::Order FilterGraph::NextOrder(std::unique_lock<std::mutex>& hold)
{
    for (;;) {
        if (isEnding)
            return {};
        const bool isReady = RenderersReady();
        const bool isStarved = IsStarved();
        const auto waited = std::chrono::steady_clock::now() - activeSince;
        std::optional<std::chrono::nanoseconds> left;
        if (!orders.empty()) {
            if (!orders.front().isSeek || !isAtKeyFrame || isReady || waited >= keyFramePatience) {
                Order order = std::move(orders.front());
                orders.pop_front();
                return order;
            }
            left = keyFramePatience - waited;
        } else if (clockRuns && isStarved) {
            return { [this] {
                Log(
                    "Waits for the source at ", [this] { return InSeconds(Position()); }, " s");
                HoldClock();
            } };
        } else if (wantedState == State::Running && state != State::Stopped && !clockRuns && !isStarved) {
            if (isReady || waited >= patience)
                return { [this] { StartClock(); } };
            left = patience - waited;
        } else if (clockRuns) {
            (void)MachineTime(); // see CountPlaying
            left = 250ms;
        }
        if (left)
            ordersChanged.wait_for(hold, *left);
        else
            ordersChanged.wait(hold);
    }
}

void FilterGraph::Work()
{
    std::unique_lock hold(orderLock);
    for (Order order = NextOrder(hold); order.work; order = NextOrder(hold)) {
        isWorking = true;
        hold.unlock();
        {
            std::lock_guard building(structure);
            order.work();
        }
        order = {}; // what the order holds goes before anyone hears that it is done
        hold.lock();
        isWorking = false;
        ordersChanged.notify_all();
    }
}

void FilterGraph::Later(std::function<void(FilterGraph&)> command)
{
    Give({ [this, command = std::move(command)] { command(*this); } });
}

void FilterGraph::LookAgain()
{
    // The lock makes sure that a thread which has just looked is already waiting.
    std::lock_guard hold(orderLock);
    ordersChanged.notify_all();
}

bool FilterGraph::RenderersReady() const
{
    std::lock_guard hold(listLock);
    return std::all_of(renderers.begin(), renderers.end(), [](const auto& one) { return one->IsReady(); });
}

bool FilterGraph::RenderersEnded() const
{
    std::lock_guard hold(listLock);
    return std::all_of(renderers.begin(), renderers.end(), [](const auto& one) { return one->HasEnded(); });
}

bool FilterGraph::IsStarved() const
{
    std::lock_guard hold(listLock);
    return std::any_of(sources.begin(), sources.end(), [](const auto& one) { return one->IsStarved(); });
}

bool FilterGraph::IsSettled() const
{
    if (!orders.empty() || isWorking)
        return false;
    if (wantedState == State::Stopped)
        return state == State::Stopped;
    return wantedState == State::Running ? clockRuns : RenderersReady();
}

bool FilterGraph::Settle(Time atMost)
{
    std::unique_lock hold(orderLock);
    return ordersChanged.wait_for(hold, std::chrono::nanoseconds(atMost * 100), [this] { return IsSettled(); });
}

// ---- states ---------------------------------------------------------------------------------------

Result FilterGraph::Run()
{
    (void)Duration(); // who asks while the filters start gets this answer
    wantedState = State::Running;
    Give({ [this] { DoPause(); } }); // the clock starts once the renderers are ready
    return S_OK;
}

Result FilterGraph::Pause()
{
    (void)Duration();
    wantedState = State::Paused;
    Give({ [this] {
        for (Filter* filter : state == State::Paused ? FromRenderersUp() : std::vector<Filter*>())
            (void)filter->Pause(); // it was about to run, and one may sound already
        HoldClock();
        DoPause();
    } });
    return S_OK;
}

Result FilterGraph::Stop()
{
    wantedState = State::Stopped;
    Give({ [this] { DoStop(); } });
    return S_OK;
}

void FilterGraph::DoPause()
{
    if (state != State::Stopped)
        return;
    const Time position = Position();
    if (hasPlayed)
        DoSeek(position, SeekTo::Exactly);
    {
        std::lock_guard hold(orderLock);
        activeSince = std::chrono::steady_clock::now();
    }
    for (Filter* filter : FromRenderersUp()) {
        const Result result = filter->Pause();
        if (Failed(result)) {
            Log("Doesn't start: ", filter->Name(), ", ", result);
            for (Filter* started : FromRenderersUp())
                (void)started->Stop();
            wantedState = State::Stopped;
            Notify({ EC_ERRORABORT, int32_t(result) });
            return;
        }
    }
    state = State::Paused;
    hasPlayed = true;
}

void FilterGraph::DoStop()
{
    HoldClock();
    for (Filter* filter : FromRenderersUp())
        (void)filter->Stop();
    state = State::Stopped;
}

void FilterGraph::StartClock()
{
    const Time base = [this] {
        std::lock_guard hold(timeLock);
        time.base = clock.Now() + startLead - time.held;
        time.runs = true;
        return time.base;
    }();
    for (Filter* filter : FromRenderersUp())
        (void)filter->Run(base);
    state = State::Running;
    clockRuns = true;
    CountPlaying(1);
    Log(
        "Runs from ", [this] { return InSeconds(Position()); },
        RenderersReady() ? " s" : " s, though a renderer has nothing yet");
}

void FilterGraph::HoldClock()
{
    if (!clockRuns)
        return;
    {
        std::lock_guard hold(timeLock);
        time.held = std::max<Time>(clock.Now() - time.base, 0);
        time.runs = false;
    }
    for (Filter* filter : FromRenderersUp())
        (void)filter->Pause();
    state = State::Paused;
    clockRuns = false;
    CountPlaying(-1);
}

// ---- time -----------------------------------------------------------------------------------------

Time FilterGraph::Position() const
{
    const Time duration = Duration();
    std::lock_guard hold(timeLock);
    if (time.target && std::this_thread::get_id() != worker.get_id())
        return *time.target;
    if (time.ended && duration)
        return duration;
    const Time streamed = time.runs ? std::max<Time>(clock.Now() - time.base, 0) : time.held;
    const Time segment = streamed >= leap.from ? leap.segment : time.segment;
    const Time position = segment + Time(double(streamed) * time.rate);
    return duration ? std::min(position, duration) : position;
}

Time FilterGraph::StreamTimeOf(Time position) const
{
    std::lock_guard hold(timeLock);
    const auto since = [&](Time segment) { return Time(double(position - segment) / time.rate); };
    const Time afterLeap = since(leap.segment);
    return afterLeap >= leap.from ? afterLeap : since(time.segment);
}

void FilterGraph::Leap(Time streamTime, Time segment)
{
    std::lock_guard hold(timeLock);
    if (leap.segment == segment) // another stream was there before
        return;
    if (leap.segment)
        time.segment = leap.segment;
    leap = { streamTime, segment };
}

Time FilterGraph::Duration() const
{
    // While the graph is being built or seeks, the last answer does.
    if (std::unique_lock hold(structure, std::try_to_lock); hold)
        lastDuration = AskDuration();
    return lastDuration;
}

Result FilterGraph::Seek(Time position, SeekTo how)
{
    {
        std::lock_guard hold(timeLock);
        time.target = std::max<Time>(position, 0);
    }
    Order order;
    order.isSeek = true;
    order.work = [this, position, how] { DoSeek(position, how); };
    Give(std::move(order));
    return S_OK;
}

void FilterGraph::DoSeek(Time position, SeekTo how)
{
    HoldClock();
    {
        std::lock_guard hold(orderLock);
        activeSince = std::chrono::steady_clock::now();
    }
    std::optional<Time> reached;
    isAtKeyFrame = how != SeekTo::Exactly;
    const uint32_t flags = AM_SEEKING_AbsolutePositioning | (isAtKeyFrame ? AM_SEEKING_SeekToKeyFrame : 0)
        | (how == SeekTo::NextKeyFrame ? AM_SEEKING_NextKeyFrame : 0);
    for (const auto& seeker : Seekers()) {
        Time current = reached.value_or(position); // the key frame that one has found holds for the others
        if (seeker->SetPositions(
                &current, reached ? AM_SEEKING_AbsolutePositioning : flags, nullptr, AM_SEEKING_NoPositioning)
            == S_OK)
            reached = std::max<Time>(current, 0); // some leave a place before their start as it is
    }
    Log("Seeks to ", InSeconds(position), " s and gets to ", InSeconds(reached.value_or(-second)), " s");
    std::lock_guard hold(timeLock);
    if (reached) { // else it goes on where it is
        time.segment = *reached;
        leap = {};
        time.held = 0;
        time.ended = false;
    }
    if (time.target == std::max<Time>(position, 0))
        time.target.reset(); // else a newer one waits
}

Result FilterGraph::StepTo(Time nextPicture)
{
    Give({ [this, nextPicture] { DoStep(nextPicture); } });
    return S_OK;
}

void FilterGraph::DoStep(Time position)
{
    if (state != State::Paused || clockRuns)
        return;
    const Time streamed = StreamTimeOf(position);
    {
        std::lock_guard hold(timeLock);
        time.held = streamed;
    }
    for (Filter* filter : FromRenderersUp()) {
        if (const auto stepping = Query<IStepping>(filter))
            stepping->StepTo(streamed);
    }
}

Result FilterGraph::SetRate(double rate)
{
    if (!(rate > 0))
        return E_INVALIDARG;
    Give({ [this, rate] {
        const Time position = Position();
        for (const auto& seeker : Seekers())
            (void)seeker->SetRate(rate);
        DoSeek(position, SeekTo::Exactly); // the samples on their way still carry the old times
        std::lock_guard hold(timeLock);
        time.rate = rate; // only now, or the position would jump meanwhile
    } });
    return S_OK;
}

double FilterGraph::Rate() const
{
    std::lock_guard hold(timeLock);
    return time.rate;
}

// ---- events ---------------------------------------------------------------------------------------

void FilterGraph::Notify(GraphEvent event)
{
    if (event.code == EC_COMPLETE) {
        if (!RenderersEnded())
            return;
        std::lock_guard hold(timeLock);
        if (std::exchange(time.ended, true))
            return;
    }
    Log("Event ", event.code, ", ", Code(uint32_t(event.first)));
    std::function<void()> call;
    {
        std::lock_guard hold(eventLock);
        events.push_back(event);
        call = wake;
    }
    if (call)
        call();
}

void FilterGraph::OnEvent(std::function<void()> newWake)
{
    std::unique_lock hold(eventLock);
    wake = newWake;
    const bool isWaiting = !events.empty();
    hold.unlock();
    if (isWaiting && newWake)
        newWake();
}

std::optional<GraphEvent> FilterGraph::NextEvent()
{
    std::lock_guard hold(eventLock);
    if (events.empty())
        return {};
    const GraphEvent event = events.front();
    events.pop_front();
    return event;
}

// ---- the end --------------------------------------------------------------------------------------

void FilterGraph::Interrupt()
{
    std::vector<std::shared_ptr<IInterruptible>> all;
    {
        std::lock_guard hold(listLock);
        all = interruptibles;
    }
    for (const auto& one : all)
        one->Interrupt();
}

void FilterGraph::LetGo(std::shared_ptr<FilterGraph> graph)
{
    if (!graph)
        return;
    graph->OnEvent({});
    parting.Begin();
    std::thread([graph = std::move(graph)]() mutable {
        graph->Interrupt();
        graph.reset();
        parting.End();
    }).detach();
}

bool FilterGraph::AllGone(Time atMost) { return parting.HaveEnded(std::chrono::nanoseconds(atMost * 100)); }
