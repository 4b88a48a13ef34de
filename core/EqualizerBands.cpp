#include "core/EqualizerBands.h"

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
    tables.Bands = bands;
    for (size_t i = 0; i < bands.size(); i++) {
        tables.DmoGain[i] = bands[i] / 10;
        tables.FftGain[i] = bands[i] * 12 / 20;
    }
    revision = ++tables.Revision;
}

unsigned EqualizerRevision() { return revision; }

TEqualizerTables CurrentEqualizer()
{
    std::lock_guard hold(tablesLock);
    return tables;
}
