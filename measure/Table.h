// Clocks and the printed table of the measurements. The last column is ours divided by the peer's.
#pragma once

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

// Processor time of this thread, in milliseconds: the median of several runs.
template <class Work> double ProcessorMs(Work work, int runs = 9)
{
    std::vector<double> times;
    for (int i = 0; i < runs; i++) {
        timespec from, to;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &from);
        work();
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &to);
        times.push_back(double(to.tv_sec - from.tv_sec) * 1e3 + double(to.tv_nsec - from.tv_nsec) / 1e6);
    }
    std::nth_element(times.begin(), times.begin() + runs / 2, times.end());
    return times[size_t(runs / 2)];
}

inline void PrintHeading(const char* unit, const char* peer)
{
    std::printf("%-44s %12s %12s %8s\n", unit, "ours", peer, "ratio");
}

inline void PrintRow(const char* what, double ours, double peers)
{
    std::printf("%-44s %12.2f %12.2f %8.2f\n", what, ours, peers, peers > 0 ? ours / peers : 0);
}
