#include "platform/sound/HeardSound.h"

#include <algorithm>

namespace {

constexpr int channels = 2;
constexpr int tolerance = 20; // parts of a second: clocks are read a little differently from piece to piece

} // namespace

void HeardSoundStore::Put(std::span<const float> piece, int newRate, Time heardAt)
{
    std::lock_guard hold(lock);
    const auto kept = int64_t(samples.size()) / channels;
    int64_t place = rate == newRate ? (heardAt - start) * rate / second : -1;
    if (std::abs(place - kept) < newRate / tolerance)
        place = kept;
    if (place < 0 || place > kept)
        place = 0;
    rate = newRate;
    samples.resize(size_t(place) * channels);
    start = heardAt - place * second / rate;
    samples.insert(samples.end(), piece.begin(), piece.end());

    const size_t most = size_t(rate) * channels; // a second; more than a device holds
    if (samples.size() > 2 * most) {
        const size_t old = samples.size() - most;
        samples.erase(samples.begin(), samples.begin() + ptrdiff_t(old));
        start += Time(old / channels) * second / rate;
    }
}

HeardSound HeardSoundStore::At(Time now, int frames) const
{
    std::lock_guard hold(lock);
    const auto kept = int64_t(samples.size()) / channels;
    const int64_t place = rate > 0 ? (now - start) * rate / second : 0;
    if (place < 0 || place > kept + rate / tolerance)
        return {};
    // A device that takes its sound late knows only what has just been heard.
    const int64_t first = std::max<int64_t>(0, std::min(place, kept - frames));
    const int64_t last = std::min(kept, first + frames);
    const auto at = [&](int64_t frame) { return samples.begin() + frame * channels; };
    return { { at(first), at(last) }, rate };
}

HeardSoundStore& HeardSounds()
{
    static HeardSoundStore store;
    return store;
}

HeardSound SoundHeardNow(int frames) { return HeardSounds().At(MachineTime(), frames); }
