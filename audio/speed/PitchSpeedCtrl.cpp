#include "audio/speed/PitchSpeedCtrl.h"

#include "filterbase/Vectorised.h"

#include <cmath>
#include <numeric>

namespace {

int WindowFor(int rate) // about 28 ms
{
    if (rate >= 44100)
        return 1235 * std::min((rate + 24000) / 48000, 8);
    return rate > 20000 ? 882 : rate > 10000 ? 706 : 529;
}

// The channels as one, and so small that the products of half a window add up within 32 bits.
void MakeOutline(std::span<const int16_t> samples, size_t frames, std::vector<int16_t>& outline)
{
    constexpr int height = 512;
    const size_t channels = samples.size() / frames;
    outline.resize(frames);
    int peak = 1;
    for (size_t i = 0; i < frames; i++) {
        const auto frame = samples.subspan(i * channels, channels);
        outline[i] = int16_t(float(std::accumulate(frame.begin(), frame.end(), 0)) / float(channels));
        peak = std::max(peak, std::abs(outline[i]));
    }
    const float scale = float(height) / float(peak);
    for (int16_t& value : outline)
        value = int16_t(value * scale);
}

VECTORISED int Product(const int16_t* a, const int16_t* b, size_t count)
{
    int sum = 0;
    for (size_t i = 0; i < count; i++)
        sum += a[i] * b[i];
    return sum;
}

} // namespace

TPitchSpeedCtrl::TPitchSpeedCtrl(const TSoundFormat& format, double speed)
    : speed(speed)
    , window(WindowFor(format.Rate))
    , period(std::max(16, int(window / std::max(std::abs(speed - 1), 0.001))))
    , fade(std::min(period, window / 2))
    , reach(window / 4)
    , input(format.Channels)
    , leftOfPeriod(period / 2) // so the head is as often early as late
{
}

int64_t TPitchSpeedCtrl::NextPlace() const { return std::llround(double(periodsBegun * period) * speed) - period / 2; }

int64_t TPitchSpeedCtrl::MostAlike(int64_t from, int64_t to)
{
    const size_t length = size_t(fade), places = size_t(to - from + 1);
    MakeOutline(input.Frames(head, fade), length, pattern);
    MakeOutline(input.Frames(from, int64_t(places + length)), places + length, candidates);
    int energy = Product(candidates.data(), candidates.data(), length);
    size_t best = places / 2;
    float bestLikeness = 0;
    for (size_t place = 0; place < places; place++) {
        const int16_t* candidate = &candidates[place];
        const float product = float(Product(pattern.data(), candidate, length));
        if (const float likeness = product * std::abs(product) / float(energy + 1); likeness > bestLikeness) {
            bestLikeness = likeness;
            best = place;
        }
        energy += candidate[length] * candidate[length] - candidate[0] * candidate[0];
    }
    return from + int64_t(best);
}

bool TPitchSpeedCtrl::BeginPeriod()
{
    const int64_t from = std::max(NextPlace() - reach, int64_t(0)), to = from + 2 * reach;
    if (std::max(head, to + 1) + fade > input.End())
        return false;
    const int64_t place = MostAlike(from, to);
    input.Fade(head, place, fade, output);
    head = place + fade;
    leftOfPeriod = period - fade;
    periodsBegun++;
    return true;
}

void TPitchSpeedCtrl::Process(TSoundBlock& block)
{
    const TBitRate depth = block.Format().Depth;
    input.Append(block);
    output.clear();
    do {
        const int count = int(std::min<int64_t>(leftOfPeriod, input.End() - head));
        input.Copy(head, count, output);
        head += count;
        leftOfPeriod -= count;
    } while (leftOfPeriod == 0 && BeginPeriod());
    input.DropBefore(std::min(head, NextPlace() - reach));
    block.Assign(block.Format(), output);
    block.ConvertTo(depth);
}
