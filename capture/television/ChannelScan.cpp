#include "capture/television/ChannelScan.h"

#include "platform/threads/Background.h"

#include <atomic>

struct TChannelScan::TState {
    const std::shared_ptr<IAMTuner> Tuner;
    const IAMTuner::TRange Range = Tuner->ChannelMinMax();
    std::stop_source Stop = {};
    std::atomic<int> Current = Range.Lowest, Found = 0;

    std::vector<int> Channels = {}; // the worker's, until it has ended

    void ScanChannels()
    {
        const std::stop_token stop = Stop.get_token();
        for (int channel = Range.Lowest; channel <= Range.Highest && !stop.stop_requested(); channel++) {
            Current = channel;
            if (!Tuner->TuneTo(channel, stop))
                continue;
            Channels.push_back(channel);
            Found++;
        }
    }
};

TChannelScan::TChannelScan(std::shared_ptr<IAMTuner> tuner, std::function<void(const std::vector<int>&)> then)
    : state(new TState { std::move(tuner) })
{
    RunInBackground([state = state] { state->ScanChannels(); },
        [state = state, then = std::move(then)] {
            if (!state->Stop.stop_requested())
                then(state->Channels);
        });
}

TChannelScan::~TChannelScan() { state->Stop.request_stop(); }

TChannelScan::TProgress TChannelScan::Progress() const
{
    return { state->Range.Lowest, state->Current, state->Range.Highest, state->Found };
}
