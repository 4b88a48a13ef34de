// Where decoded sound lies on its segment, at normal speed. Where the stream's times stand, creep or fall back, the
// samples are counted until the times have caught up with them. Where files were joined they never do; once they move
// on evenly they hold again, or the sound would stay behind its picture. Without one, nothing is left out of the sound.
#pragma once

#include "platform/graph/Time.h"

#include <optional>

class Filter;

class SoundTimeLine {
public:
    explicit SoundTimeLine(const Filter& decoder);

    void Expect(std::optional<Time> start); // of a packet: holds for the first samples, should they have no time

    // The next ones, with the time that the decoder says, if any. Answers where they begin.
    Time Place(std::optional<Time> stamp, int frames, int sampleRate);
    Time End() const { return end; } // of what was placed last

private:
    bool HasPicture() const;

    const Filter* decoder;
    Time end = 0;
    std::optional<Time> leastNextStamp; // that counts as having moved on
    bool isCounting = false;            // since the times stood or fell back
    bool isLone = false;                // FFmpeg gives some pieces of a DVD's files the next one's time
    Time behind = 0;                    // so far are the times behind the samples
    Time behindSince = 0;               // the end from which on that hasn't changed
};

// How many frames of a piece that begins then come before the asked-for time. They are never heard.
int FramesBeforeZero(Time start, int frames, int sampleRate);
