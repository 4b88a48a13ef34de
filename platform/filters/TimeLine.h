// Broadcasts, files that were joined and damaged ones have times that jump. This shifts them so that they go on.
// A stream that rests while another goes on is a still picture or a pause, and stays one.
#pragma once

#include "platform/graph/Time.h"

#include <map>
#include <optional>

class TimeLine {
public:
    explicit TimeLine(bool mayRest = true) // all streams together
        : mayRest(mayRest)
    {
    }

    // At the start and after a seek: what comes next lies about there, once `shift` is added. Nothing: it says where.
    void Restart(std::optional<Time> about, Time shift);

    // A part of the film is missing: the next packets may come up to a minute later than those before, and stay there.
    void AllowGap() { mayLeap = true; }

    // Takes every picture and sound packet, in the order of the file, and says what is to be added to its times.
    Time ShiftOf(int stream, Time time, Time length);

    Time ShiftOf(int stream) const { return streams.at(stream).shift; } // that its last packet got
    Time Shift() const { return latestShift; }                          // for other packets
    bool HasJumped() const { return hasJumped; }

private:
    struct Stream {
        Time shift = 0;
        Time shiftBefore = 0;
        std::optional<Time> end; // of its last packet, shifted
    };
    bool Follows(const Stream& stream, Time shifted, Time length) const;
    bool IsRightAgain(const Stream& stream, Time time) const;
    bool JumpsWithAnother(const Stream& stream, Time time) const;
    Time ShiftAfterJump(const Stream& stream, Time time, Time length) const;
    Time Front() const;

    bool mayRest;
    bool mayLeap = false;
    std::map<int, Stream> streams;
    std::optional<Time> start = 0;
    Time firstShift = 0;
    Time latestShift = 0;
    bool hasJumped = false;
};
