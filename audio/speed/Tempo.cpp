#include "audio/speed/Tempo.h"

#include <cmath>

namespace {

constexpr int segmentLength = 3088, joinLength = 512; // frames

// Between b and c, on the Catmull-Rom curve through all four.
float Between(float a, float b, float c, float d, float t)
{
    return b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
}

} // namespace

TTempo::TTempo(const TSoundFormat& format, double speed)
    : speed(speed)
    , input(format.Channels)
{
}

// The middle of each segment is heard at its right time.
int64_t TTempo::StartOf(int64_t segment) const
{
    return std::max<int64_t>(0, std::llround(((double(segment) + 0.5) * speed - 0.5) * segmentLength));
}

void TTempo::Process(TSoundBlock& block)
{
    const TBitRate depth = block.Format().Depth;
    input.Append(block);
    output.clear();
    const auto tail = [&] { return segments ? StartOf(segments - 1) + segmentLength : StartOf(0); };
    for (; StartOf(segments) + segmentLength + joinLength <= input.End(); segments++) {
        input.Fade(tail(), StartOf(segments), joinLength, output);
        input.Copy(StartOf(segments) + joinLength, segmentLength - joinLength, output);
    }
    input.DropBefore(std::min(tail(), StartOf(segments)));
    block.Assign(block.Format(), output);
    block.ConvertTo(depth);
}

TPitchShift::TPitchShift(const TSoundFormat& format, double speed)
    : speed(speed)
    , channels(size_t(format.Channels))
    , input(channels)
{
}

void TPitchShift::Process(TSoundBlock& block)
{
    const TBitRate depth = block.Format().Depth;
    block.ConvertTo(br32BitFloat);
    const auto more = block.Samples<float>();
    input.insert(input.end(), more.begin(), more.end());
    const size_t frames = input.size() / channels;
    output.clear();
    for (; size_t(position) + 2 < frames; position += speed) {
        const float* before = &input[(size_t(position) - 1) * channels];
        const float t = float(position - std::floor(position));
        for (const float* x = before; x < before + channels; x++)
            output.push_back(Between(x[0], x[channels], x[2 * channels], x[3 * channels], t));
    }
    const size_t past = std::min(size_t(position) - 1, frames);
    input.erase(input.begin(), input.begin() + ptrdiff_t(past * channels));
    position -= double(past);
    block.Assign(block.Format(), output);
    block.ConvertTo(depth);
}
