#include "core/EqualizerBands.h"

#include <algorithm>
#include <atomic>
#include <mutex>

namespace {

std::mutex tablesLock;
TEqualizerTables tables; // guarded by tablesLock
std::atomic<unsigned> revision = 0;

} // namespace

void ApplyEqualizerBands(const TEqualizerBands& bands)
{
    std::lock_guard hold(tablesLock);
    for (size_t i = 0; i < bands.size(); i++) {
        tables.Bands[i] = std::clamp(bands[i], -100.0f, 100.0f); // a settings file may hold anything
        tables.DmoGain[i] = tables.Bands[i] / 10;
        tables.FftGain[i] = tables.Bands[i] * 12 / 20;
    }
    revision = ++tables.Revision;
}

unsigned EqualizerRevision() { return revision; }

TEqualizerTables CurrentEqualizer()
{
    std::lock_guard hold(tablesLock);
    return tables;
}
