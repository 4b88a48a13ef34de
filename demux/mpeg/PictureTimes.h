// Only some frames of a stream need carry a time. The others get theirs from the order in which they are shown, which
// isn't the order in which they come.
#pragma once

#include "demux/mpeg/FrameAssembler.h"

// MPEG-1, -2, -4 and VC-1: a frame that others refer to is shown after the B frames that follow it.
class TAnchoredTimes {
public:
    void Add(TDemuxPacket frame, bool isB, TFrames& frames); // holds it until the next one that is no B frame
    void Flush(TFrames& frames);

private:
    TFrames group;
    bool hasAnchor = false; // at the group's front
    std::optional<Time> clock;
};

// H.264: each picture has a count, which goes up by two with each frame that is shown.
class TCountedTimes {
public:
    // `count` is known modulo `range`; without it pictures are shown as they come.
    void Stamp(TDemuxPacket& frame, bool resetsCount, std::optional<int> count, int range, Time frameDuration);

private:
    std::optional<Time> last, end;
    int lastCount = 0;
    int timedFrames = 0;
    bool hasReset = false;
};
