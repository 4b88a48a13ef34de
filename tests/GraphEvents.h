// Waiting for what a graph tells.
#pragma once

#include "platform/graph/FilterGraph.h"

#include <chrono>
#include <thread>

inline bool WaitForEvent(FilterGraph& graph, int code)
{
    constexpr auto patience = std::chrono::seconds(60); // only a failure takes so long
    const auto from = std::chrono::steady_clock::now();
    while (std::chrono::steady_clock::now() - from < patience) {
        while (const auto event = graph.NextEvent()) {
            if (event->code == code)
                return true;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

inline bool PlayToEnd(FilterGraph& graph)
{
    (void)graph.Run();
    return WaitForEvent(graph, EC_COMPLETE);
}
