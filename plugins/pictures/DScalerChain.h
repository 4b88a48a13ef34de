// Other people's picture filters while pictures go through them.
#pragma once

#include "plugins/pictures/DScalerFilter.h"

#include <mutex>

struct TPlanarImage;

class TDScalerChain {
public:
    // The interface's thread alone adds and removes filters. It holds the lock for that, and for every change that the
    // next picture shall see whole. What it calls there may call back.
    std::recursive_mutex Lock;
    std::vector<std::unique_ptr<TDScalerFilter>> Filters;

    bool HasWork() const;

    // On the streaming thread: through all that are on, in their order.
    void RunDScalerPlugins(TPlanarImage& picture, bool isFirst);

private:
    std::vector<uint8_t> buffers[2];
};
