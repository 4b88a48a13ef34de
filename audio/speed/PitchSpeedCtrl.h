// Another speed at the same pitch. A head reads the sound at its own pace; once in every period it fades over to a
// place about a window ahead or behind, where the wave looks most alike. In the long run the speed is exact.
#pragma once

#include "audio/speed/FrameQueue.h"

class TPitchSpeedCtrl {
public:
    TPitchSpeedCtrl(const TSoundFormat& format, double speed);

    // The block gets what is ready, in its own depth; in between the sound has 16 bits.
    void Process(TSoundBlock& block);

private:
    int64_t NextPlace() const; // where the head would have to be when the next period begins
    bool BeginPeriod();        // false: more input is needed
    int64_t MostAlike(int64_t from, int64_t to);

    // In frames.
    const double speed;
    const int window, period, fade, reach;

    TFrameQueue input;
    int64_t head = 0;
    int64_t periodsBegun = 1;
    int leftOfPeriod;
    std::vector<int16_t> output, pattern, candidates;
};
