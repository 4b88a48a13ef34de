// platform/graph/Filter.h
// Filters, and the pins by which samples go from one to the next.
//
// Two locks to a filter: `stateLock` for state and connections, each input pin's `receiveLock` for
// the stream. A thread that carries samples goes downstream and takes receive locks only. Who stops
// or flushes a filter first wakes all that wait in it, and then takes its receive lock.
#pragma once

#include "platform/graph/Object.h"
#include "platform/graph/Result.h"
#include "platform/graph/Sample.h"

#include <QString>

#include <mutex>
#include <vector>

class Filter;
class FilterGraph;
class InputPin;
class OutputPin;

enum class State { Stopped, Paused, Running };

class Pin : public Object {
public:
    Filter& filter;
    const QString name;

    const MediaType& Type() const; // of the connection
    bool IsConnected() const;
};

class InputPin : public Pin {
public:
    OutputPin* Peer() const;

    // A question. It changes nothing, and may be asked while samples flow.
    virtual bool Accepts(const MediaType& type) const = 0;

    // Takes the type: on connecting, and again whenever the upstream filter changes it live.
    virtual Result SetType(const MediaType& type) = 0;
    virtual Result Connected() { return S_OK; } // both sides are set; may still refuse
    virtual void Disconnected() { }

    // The pool that upstream fills, where this filter insists on its own; null: upstream brings one.
    virtual std::shared_ptr<Allocator> OwnAllocator() { return nullptr; }

    // The stream, on the upstream filter's thread. S_FALSE: wants no more.
    virtual Result Receive(SampleRef sample) = 0;
    virtual void EndOfStream() = 0;
    virtual void NewSegment(Time start, Time stop, double rate) = 0;

    // Around a seek, from any thread: let go of everything at once, then begin afresh.
    virtual void BeginFlush() = 0;
    virtual void EndFlush() = 0;

protected:
    std::recursive_mutex receiveLock;
};

class OutputPin : public Pin {
public:
    InputPin* Peer() const;

    virtual std::vector<MediaType> Types() const = 0;      // what it offers, best first
    virtual bool Accepts(const MediaType& type) const = 0; // may take more than it offers
    virtual Result Connected() { return S_OK; }
    virtual void Disconnected() { }
    Result Deliver(SampleRef sample);

    // Offers another type on the live connection; the samples that follow carry it.
    Result ChangeType(const MediaType& type);
};

class Filter : public Object {
public:
    QString name; // in its graph

    virtual std::vector<std::shared_ptr<Pin>> Pins() = 0; // in a stable order

    // The graph calls these from the renderers upwards, so that nothing stays blocked behind one.
    virtual Result Stop() = 0;
    virtual Result Pause() = 0; // a renderer takes its window or device only now
    virtual Result Run(Time start) = 0;

protected:
    FilterGraph* graph = nullptr;
    std::recursive_mutex stateLock;
};
