// Copies an item's bytes into a file: from its server, or through the reader that would play it.
#pragma once

#include "filterbase/FilterContext.h"

#include <atomic>

struct TPlayer;

bool CanCopySource(const TPlayer& player); // of what plays: a station or a stream in pieces is no file

struct TCopyProgress {
    std::atomic<int64_t> Done = 0;
    std::atomic<int64_t> Total = -1; // -1: nobody knows
};

// For a worker. The target is replaced only by a complete copy. False: the context's stop was requested. Throws
// ECaptureFailure.
bool CopySource(const QString& source, const QString& target, const TFilterContext& context, TCopyProgress& progress);
