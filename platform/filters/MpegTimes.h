// The times in MPEG transport and program streams, by their bytes alone: a look anywhere in a recording, without its
// reader leaving its place.
#pragma once

#include "platform/graph/Roles.h"

struct MpegTime {
    static constexpr int64_t PerSecond = 90'000, Span = int64_t(1) << 33; // then it begins anew
    int64_t Byte = 0;
    int64_t Stamp = 0; // of decoding
};

// The next one of a stream, which is known by libavformat's number for it. Nothing: there is none nearby.
std::optional<MpegTime> NextMpegTime(IAsyncReader& reader, int64_t from, int stream, bool isTransport);
