// A pin of a source that can be positioned. It keeps where playing starts and stops, and begins anew there.
//
//     class TTonePin : public TSeekingPin {
//         void OnThreadStartPlay() override { position = Start; time = 0; TSeekingPin::OnThreadStartPlay(); }
//         Result FillBuffer(Sample& sample, std::stop_token stop) override;
//     };
#pragma once

#include "filterbase/graph/ThreadedSource.h"
#include "platform/graph/Roles.h"

class TSeekingPin : public TThreadedPin, public IMediaSeeking {
public:
    using TThreadedPin::TThreadedPin;

    uint32_t Capabilities() override { return SeekingCaps; }
    Result GetDuration(Time& duration) override;
    Result GetStopPosition(Time& stop) override;
    Result GetPositions(Time& current, Time& stop) override;
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override;
    Result SetRate(double rate) override;
    Result GetRate(double& rate) override;

protected:
    void OnThreadStartPlay() override; // tells the filters below what is to come

    // After the new values are set. The results go to whoever asked for the change.
    virtual Result ChangeStart();                // begins anew
    virtual Result ChangeStop();                 // the same, if nothing is left to play
    virtual Result ChangeRate() { return S_OK; } // holds from the next start on; the graph seeks after it

    // Media time; any thread. The media's length is set as soon as it is known, as Duration and Stop. A Duration of 0
    // says that there is none.
    static constexpr Time farAway = 0x15555554D5555556;
    std::atomic<Time> Duration { farAway };
    std::atomic<Time> Start { 0 };
    std::atomic<Time> Stop { farAway };

    // The stream's own thread: of what it delivers now. Times of samples are divided by it.
    double Rate = 1;

    // Fixed while the filter is in a graph.
    uint32_t SeekingCaps = AM_SEEKING_CanSeekAbsolute | AM_SEEKING_CanSeekForwards | AM_SEEKING_CanSeekBackwards
        | AM_SEEKING_CanGetStopPos | AM_SEEKING_CanGetDuration;

private:
    std::atomic<double> nextRate { 1 };
};
