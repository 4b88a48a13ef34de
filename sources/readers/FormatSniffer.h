// The subtype under which a reader offers its bytes, so that the right splitter is tried first.
#pragma once

#include "core/streams/ByteSource.h"
#include "platform/graph/Guid.h"

struct TSniffedFormat {
    Guid Subtype = {}; // GUID_NULL: nothing that is known, or it can't be read
    int64_t Base = 0;  // where the container begins, behind a header of another kind
};

TSniffedFormat SniffFormat(IByteSource& source);
