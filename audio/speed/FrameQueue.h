// The 16-bit frames that a stretcher still needs, each known by its number in the stream.
#pragma once

#include "audio/SoundBlock.h"

#include <algorithm>

class TFrameQueue {
public:
    explicit TFrameQueue(int channels)
        : channels(size_t(channels))
    {
    }

    void Append(TSoundBlock& block)
    {
        block.ConvertTo(br16BitInteger);
        const auto more = block.Samples<int16_t>();
        samples.insert(samples.end(), more.begin(), more.end());
    }
    int64_t Begin() const { return first; }
    int64_t End() const { return first + int64_t(samples.size() / channels); }
    std::span<const int16_t> Frames(int64_t from, int64_t count) const
    {
        return std::span(samples).subspan(size_t(from - first) * channels, size_t(count) * channels);
    }
    void DropBefore(int64_t frame)
    {
        frame = std::clamp(frame, first, End());
        samples.erase(samples.begin(), samples.begin() + (frame - first) * ptrdiff_t(channels));
        first = frame;
    }

    // Appends `count` frames to `output`, which begin as those at `from` and end as those at `to`.
    void Fade(int64_t from, int64_t to, int count, std::vector<int16_t>& output) const
    {
        const int16_t *leaving = Frames(from, count).data(), *coming = Frames(to, count).data();
        for (int frame = 0; frame < count; frame++) {
            const int weight = frame * 32768 / count;
            for (size_t channel = 0; channel < channels; channel++)
                output.push_back(int16_t((*leaving++ * (32768 - weight) + *coming++ * weight) >> 15));
        }
    }
    void Copy(int64_t from, int64_t count, std::vector<int16_t>& output) const
    {
        const auto frames = Frames(from, count);
        output.insert(output.end(), frames.begin(), frames.end());
    }

private:
    size_t channels;
    int64_t first = 0;
    std::vector<int16_t> samples;
};
