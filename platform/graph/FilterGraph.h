// Owns the filters of one item, wires them, and plays them against one clock.
//
// Building is for one thread at a time and may take as long as files do. Playing commands come from any
// thread and never wait: a thread of the graph's own carries them out, in order.
#pragma once

#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <limits>
#include <optional>
#include <thread>

// How an output finds its way to a renderer. The graph starts with a plain one: connect directly,
// else through a filter that is in the graph, else through the table of filters.
class Connector {
public:
    virtual ~Connector() = default;
    virtual Result Connect(FilterGraph& graph, OutputPin& from, InputPin* to) = 0; // null: to a renderer
};
std::shared_ptr<Connector> PlainConnector();

struct GraphEvent {
    int code = 0;
    int64_t first = 0;
    int64_t second = 0;
};

constexpr int EC_COMPLETE = 1;            // all renderers have played to their end
constexpr int EC_ERRORABORT = 3;          // first: the Result
constexpr int EC_VIDEO_SIZE_CHANGED = 10; // first: width in the low, height in the high 16 bits
constexpr int EC_QUALITY_CHANGE = 11;
constexpr int EC_STEP_COMPLETE = 18;
constexpr int EC_LENGTH_CHANGED = 30;

class FilterGraph {
public:
    FilterGraph();
    ~FilterGraph(); // waits until every filter has stopped: see LetGo
    FilterGraph(const FilterGraph&) = delete;
    FilterGraph& operator=(const FilterGraph&) = delete;

    // Building. Connections change only between filters that are stopped.
    Result Add(const std::shared_ptr<Filter>& filter, const QString& name);
    Result Remove(const std::shared_ptr<Filter>& filter); // disconnects it first; refuses while a neighbour plays
    std::vector<std::shared_ptr<Filter>> Filters() const; // in the order of adding; never waits
    std::shared_ptr<Filter> FindByName(const QString& name) const;
    Result ConnectDirect(OutputPin& from, InputPin& to, const MediaType* type = nullptr); // may be a type in part
    Result Connect(OutputPin& from, InputPin& to); // through others where it must
    Result Render(OutputPin& from);                // down to a renderer
    Result RenderOutputs(Filter& filter);          // every free output whose name doesn't begin with "~"
    Result Disconnect(Pin& pin);                   // both ends; S_FALSE: it wasn't connected
    void SetConnector(std::shared_ptr<Connector> connector);

    // Playing. On the graph's own thread, see Later, they are done when they return.
    Result Run();
    Result Pause();
    Result Stop();
    State GetState() const { return wantedState; } // what it was last told
    // A seek under way counts as done, but for the filters that carry it out. At the natural end: the duration.
    Time Position() const;
    Time StreamTimeOf(Time position) const;                   // when it is seen and heard
    Time Duration() const;                                    // 0: unknown
    enum class SeekTo { Exactly, KeyFrame, NextKeyFrame };    // at or before the position; from there on
    Result Seek(Time position, SeekTo how = SeekTo::Exactly); // a newer one overtakes those that wait
    Result StepTo(Time nextPicture); // while paused: it is shown, and the sound up to there is left out
    Result SetRate(double rate);
    double Rate() const;
    const Clock& GetClock() const { return clock; }

    // For workers and tests: waits until all that was told is done and the renderers show it.
    bool Settle(Time atMost = 10 * second);

    // For filters, from any thread. A filter never commands the graph while it delivers: it hands
    // the command over here, and the graph's own thread carries it out.
    void Later(std::function<void(FilterGraph&)> command);
    void Notify(GraphEvent event);
    // A source has left out what it can't have: from that stream time on, the segment begins at `segment`.
    void Leap(Time streamTime, Time segment);
    void LookAgain();                             // an IRenderer or an IBuffering would answer something else now
    void ShiftClock(Time by) { clock.Shift(by); } // by a renderer whose device can't be kept on time
    void DelayLive(Time by) { liveDelay += by; }  // by one whose device wants sound sooner than it can come live
    Time LiveDelay() const { return liveDelay; }

    // For the owner: `wake` is called from any thread when an event waits.
    void OnEvent(std::function<void()> wake);
    std::optional<GraphEvent> NextEvent();

    // Frees whoever waits for a file system or a network in this graph; it plays nothing afterwards.
    void Interrupt();

    // Ends a graph without waiting for it. One that hangs in a system call is left alone.
    static void LetGo(std::shared_ptr<FilterGraph> graph);
    static bool AllGone(Time atMost); // false: some of them still haven't ended

private:
    struct Order {
        std::function<void()> work;
        bool isSeek = false;
    };
    void Give(Order order);
    void Work();
    Order NextOrder(std::unique_lock<std::mutex>& hold);
    bool RenderersReady() const;
    bool RenderersEnded() const;
    bool IsStarved() const;
    bool IsSettled() const;

    // On the graph's thread.
    void DoPause();
    void DoStop();
    void DoSeek(Time position, SeekTo how);
    void DoStep(Time position);
    void StartClock();
    void HoldClock();

    std::vector<Filter*> FromRenderersUp() const;
    std::vector<std::shared_ptr<IMediaSeeking>> Seekers() const;
    Time AskDuration() const;
    Result Wire(OutputPin& from, InputPin& to, const MediaType& type);

    Clock clock;

    mutable std::recursive_mutex structure; // building, and each order while it is carried out
    std::shared_ptr<Connector> connector;   // guarded by structure

    mutable std::mutex listLock; // never held while anything is called that may wait
    std::vector<std::shared_ptr<Filter>> filters;
    std::vector<std::shared_ptr<IRenderer>> renderers;
    std::vector<std::shared_ptr<IInterruptible>> interruptibles;
    std::vector<std::shared_ptr<IBuffering>> sources;

    mutable std::mutex timeLock; // never held together with another
    struct {
        bool runs = false;
        Time base = 0;    // on the clock: when stream time is 0
        Time held = 0;    // stream time while it doesn't run
        Time segment = 0; // media time of stream time 0
        double rate = 1;
        bool ended = false;
        std::optional<Time> target; // of a seek that isn't done yet
    } time;
    mutable std::atomic<Time> lastDuration { 0 };

    std::mutex eventLock; // never held together with another
    std::deque<GraphEvent> events;
    std::function<void()> wake;

    std::atomic<State> wantedState { State::Stopped };

    mutable std::mutex orderLock;
    std::condition_variable ordersChanged;
    std::deque<Order> orders; // guarded by orderLock, as all that follows
    bool isWorking = false;
    bool isEnding = false;
    std::chrono::steady_clock::time_point activeSince;

    // The graph's thread only.
    State state = State::Stopped;
    bool clockRuns = false;
    bool hasPlayed = false;    // a stopped graph goes on where it was
    bool isAtKeyFrame = false; // by the last seek

    // What follows stands behind all that filter modules read, whose places are compiled into them.
    struct {
        Time from = std::numeric_limits<Time>::max(); // in stream time
        Time segment = 0;
    } leap; // guarded by timeLock
    std::atomic<Time> liveDelay { 0 };

    std::thread worker;
};
