// Filters, and the pins by which samples go from one to the next.
//
// Two locks to a filter: `stateLock` for state and connections, each input pin's `receiveLock` for
// the stream. A thread that carries samples goes downstream and takes receive locks only. Who stops
// or flushes a filter first wakes all that wait in it, and then takes its receive lock.
//
// Most filters start from TransformFilter.h or RendererFilter.h, which keep these rules.
#pragma once

#include "platform/graph/Object.h"
#include "platform/graph/Result.h"
#include "platform/graph/Sample.h"

#include <QString>

#include <atomic>
#include <mutex>
#include <vector>

class Filter;
class FilterGraph;
class InputPin;
class OutputPin;

enum class State { Stopped, Paused, Running };

// A pin is a part of its filter: it lives as long, and Shared() keeps both.
class Pin : public Object {
public:
    Filter& filter;
    const QString name;

    Pin(Filter& filter, QString name);
    std::shared_ptr<Object> Shared() override;
    std::shared_ptr<Pin> SharedPin();

    virtual bool IsOutput() const = 0;
    bool IsConnected() const { return peer != nullptr; }
    Pin* ConnectedTo() const { return peer; }
    MediaType Type() const; // of the connection, or the last one
    std::shared_ptr<const MediaType> SharedType() const;

    // Connecting, in this order. Each may refuse; what was done before is then undone.
    virtual Result CheckConnect(Pin& other);                    // before any type is tried
    virtual std::vector<MediaType> Types() const { return {}; } // what it offers, best first
    virtual bool Accepts(const MediaType& type) const = 0;      // a question: changes nothing, also while samples flow
    virtual Result SetType(const MediaType& type);              // takes it; again whenever the type changes live
    virtual Result Connected() { return S_OK; }                 // both sides and the pool are set
    virtual void Disconnected() { }

    // The filter leaves the stopped state with this pin connected, or returns to it.
    virtual Result Activate() { return S_OK; }
    virtual void Deactivate() { }

private:
    friend class FilterGraph;
    std::atomic<Pin*> peer { nullptr };
    mutable std::mutex typeLock;
    std::shared_ptr<const MediaType> type; // guarded by typeLock; never null
};

class InputPin : public Pin {
public:
    using Pin::Pin;
    bool IsOutput() const override { return false; }
    OutputPin* Peer() const;

    // The pool that upstream fills, where this filter insists on its own; null: upstream brings one.
    virtual std::shared_ptr<Allocator> OwnAllocator() { return nullptr; }
    virtual Result SetAllocator(std::shared_ptr<Allocator> pool, bool readOnly);
    std::shared_ptr<Allocator> Pool() const { return pool; }

    // The stream, on the upstream filter's thread. S_FALSE: wants no more.
    virtual Result Receive(SampleRef sample) = 0;
    virtual Result EndOfStream() = 0;
    virtual void NewSegment(Time start, Time stop, double rate);

    // Around a seek, from any thread: let go of everything at once, then begin afresh.
    virtual void BeginFlush() { flushing = true; }
    virtual void EndFlush() { flushing = false; }
    bool IsFlushing() const { return flushing; }

    // Held while the filter works on a sample. Recursive: a filter may flush what lies below it meanwhile.
    std::recursive_mutex receiveLock;

    Time SegmentStart() const { return segmentStart; } // media time of the stream time 0
    double Rate() const { return rate; }

protected:
    // What every Receive begins with, under the receive lock: S_FALSE while stopped or flushing, and a
    // sample's new type is taken before its bytes are looked at.
    Result Prepare(const Sample& sample);

private:
    friend class FilterGraph;
    std::shared_ptr<Allocator> pool;
    std::atomic<bool> flushing { false };
    std::atomic<Time> segmentStart { 0 };
    std::atomic<double> rate { 1 };
};

class OutputPin : public Pin {
public:
    using Pin::Pin;
    bool IsOutput() const override { return true; }
    InputPin* Peer() const;

    bool Accepts(const MediaType& type) const override; // what it offers; may take more

    // The pool of the connection: the one that the other side insists on (or null), or one of its own.
    virtual std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered);
    std::shared_ptr<Allocator> Pool() const { return pool; }
    SampleRef GetBuffer(size_t atLeast = 0) { return pool ? pool->Get(atLeast) : nullptr; }

    // The stream, to the connected pin. A sample without a type gets the connection's.
    virtual Result Deliver(SampleRef sample);
    virtual Result DeliverEndOfStream();
    virtual void DeliverNewSegment(Time start, Time stop, double rate);
    virtual void DeliverBeginFlush();
    virtual void DeliverEndFlush();

    // Offers another type on the live connection; the samples that follow carry it.
    Result ChangeType(const MediaType& type);

    // From below: a sample came this much after its time (early: negative). A filter that can save work does.
    virtual void Lateness(Time by) { (void)by; }

    Result Activate() override; // opens the pool
    void Deactivate() override; // closes it, and so frees a thread that waits for a buffer

private:
    friend class FilterGraph;
    std::shared_ptr<Allocator> pool;
};

class Filter : public Object, public std::enable_shared_from_this<Filter> {
public:
    std::shared_ptr<Object> Shared() override { return shared_from_this(); }

    QString Name() const { return name; } // in its graph
    virtual Guid ClassId() const { return {}; }
    virtual std::vector<Pin*> Pins() = 0;        // in a stable order; they live as long as the filter
    FilterGraph* Graph() const { return graph; } // null outside of one
    State GetState() const { return state; }

    // The graph calls these from the renderers upwards, so that nothing stays blocked behind one.
    // They activate and deactivate the connected pins; who overrides one calls it too.
    virtual Result Stop();
    virtual Result Pause();         // a renderer takes its window or device only now
    virtual Result Run(Time start); // the time on the graph's clock at which stream time is 0

    virtual void JoinedGraph() { } // or left it: see Graph()

    Time RunStart() const { return runStart; }

protected:
    mutable std::recursive_mutex stateLock;

    // Who plays a role above this filter: for those that let an upper neighbour answer.
    std::shared_ptr<Object> AnsweringAbove(const std::type_info& role);

private:
    friend class FilterGraph;
    QString name; // written only by the graph, while the filter joins or leaves
    std::atomic<FilterGraph*> graph { nullptr };
    std::atomic<State> state { State::Stopped };
    std::atomic<Time> runStart { 0 };
};

template <class Role> std::vector<Role*> PinsOf(Filter& filter)
{
    std::vector<Role*> found;
    for (Pin* pin : filter.Pins()) {
        if (auto* wanted = dynamic_cast<Role*>(pin))
            found.push_back(wanted);
    }
    return found;
}
inline std::vector<InputPin*> InputsOf(Filter& filter) { return PinsOf<InputPin>(filter); }
inline std::vector<OutputPin*> OutputsOf(Filter& filter) { return PinsOf<OutputPin>(filter); }
