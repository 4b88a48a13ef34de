// The last four seconds of sound by their times, so that a visualisation shows what is heard, not what is decoded.
#pragma once

#include "audio/SoundBlock.h"
#include "platform/graph/Time.h"

class TVisualRing {
public:
    // A block that doesn't follow the last one begins the ring anew.
    void Store(const TSoundBlock& block, Time start, double timeOfFrame);
    const TSoundBlock* Find(Time time, size_t mostFrames); // null: it isn't here. Holds until the next call.
    const TSoundBlock* NextStretch(Time now); // all that is known from then on; null: the last one still serves
    void ResetPosition() { written = 0; }

private:
    size_t Capacity() const { return ring.size() / format.FrameBytes(); }

    TSoundFormat format;
    double timeOfFrame = 0;
    std::vector<std::byte> ring;
    size_t written = 0; // frames, since it began
    double end = 0;     // the time behind the last of them
    TSoundBlock found;
    std::optional<Time> lastStretch;
};
