#include "platform/sound/PeakLimiter.h"

#include <algorithm>
#include <cmath>
#include <utility>

void PeakLimiter::Process(std::span<float> samples, size_t channels, int rate)
{
    constexpr float recovery = 0.5f; // of the present limit, in a second
    constexpr size_t attack = 32;    // frames
    float peak = 1;
    for (float& sample : samples) {
        if (!std::isfinite(sample)) // it would silence all for good
            sample = 0;
        peak = std::max(peak, std::abs(sample));
    }
    const float rise = 1 + recovery * float(samples.size() / channels) / float(rate);
    const float before = std::exchange(limit, std::min({ 1 / peak, limit * rise, 1.f }));
    if (before == 1 && limit == 1)
        return;
    const size_t ramp = (limit < before ? attack : samples.size() / channels) * channels;
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] *= i < ramp ? before + (limit - before) * float(i) / float(ramp) : limit;
}
