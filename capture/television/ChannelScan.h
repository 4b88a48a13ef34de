// Looks for channels with a signal, on a worker; the picture follows.
#pragma once

#include "platform/devices/DeviceRoles.h"

#include <functional>
#include <memory>

class TChannelScan {
public:
    // `then` hears on the interface thread what was found; nothing of a scan that ends before.
    TChannelScan(std::shared_ptr<IAMTuner> tuner, std::function<void(const std::vector<int>&)> then);
    ~TChannelScan(); // stops it, and waits for nobody

    struct TProgress {
        int Lowest = 0, Current = 0, Highest = 0, Found = 0;
    };
    TProgress Progress() const;

private:
    struct TState;
    const std::shared_ptr<TState> state;
};
