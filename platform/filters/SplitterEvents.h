// What sources tell the application, beside the events of platform/graph/FilterGraph.h.
#pragma once

#include <QString>

constexpr int EC_STREAM_ERROR_STILLPLAYING = 7; // a chosen track can't be played, and the one before it goes on
constexpr int EC_TITLE_CHANGED = 0x8000;        // see IStreamTitle

// A source that finds a title in what it reads. Any thread.
class IStreamTitle {
public:
    virtual ~IStreamTitle() = default;
    virtual QString StreamTitle() const = 0; // empty: it has found none
};
