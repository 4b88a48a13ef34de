// What sources tell the application, beside the events of platform/graph/FilterGraph.h.
#pragma once

#include "platform/graph/Time.h"

#include <QString>

#include <optional>

constexpr int EC_STREAM_ERROR_STOPPED = 6;      // no picture of the film can be decoded
constexpr int EC_STREAM_ERROR_STILLPLAYING = 7; // a chosen track can't be played, and the one before it goes on
constexpr int EC_TITLE_CHANGED = 0x8000;        // see IStreamTitle

// A source that finds a title in what it reads. Any thread.
class IStreamTitle {
public:
    virtual ~IStreamTitle() = default;
    virtual QString StreamTitle() const = 0; // empty: it has found none
};

// A source that reads the container's own tags. Asked before it runs.
class IContainerTags {
public:
    virtual ~IContainerTags() = default;
    virtual QString Tag(const char* name) const = 0; // "title", "artist"; empty: it has none
};

// A source whose item is still on its way. Any thread.
class IAMOpenProgress {
public:
    virtual ~IAMOpenProgress() = default;
    virtual double QueryProgress() const = 0;                        // the share that has arrived; 1: all of it
    virtual std::optional<Time> PresentLength() const { return {}; } // as far as it can be played now, where it knows
    virtual double ReadyAhead() const { return 1; }              // the share without a gap behind what was read last
    virtual int64_t ArrivedInOrder() const { return INT64_MAX; } // bytes, where the server gives no others before
    virtual bool WaitShortlyFor(double)
    {
        return false;
    }                                                // what comes in order, up to that share: waits some seconds for it
    virtual QString CacheName() const { return {}; } // the file in which it is kept
    virtual int64_t WholeSize() const { return 0; }  // in bytes, once it has arrived; 0: unknown
};
