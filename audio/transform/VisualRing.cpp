/*
 * Keeps the latest sound and finds it again by the time at which it is heard. Only the time behind
 * the newest frame is stored, and any other place is counted back from there in frames. Blocks
 * must therefore be stored in order, and a jump or a new format empties the ring.
 */
#include "audio/transform/VisualRing.h"

#include <algorithm>
#include <cmath>

void TVisualRing::Store(const TSoundBlock& block, Time start, double newTimeOfFrame)
{
    constexpr size_t seconds = 4, mostRate = 768'000;
    constexpr double jump = 100 * millisecond;
    if (!written || format != block.Format() || timeOfFrame != newTimeOfFrame || std::abs(double(start) - end) > jump) {
        format = block.Format();
        timeOfFrame = newTimeOfFrame;
        ring.resize(seconds * std::min(size_t(format.Rate), mostRate) * format.FrameBytes());
        written = 0;
        lastStretch.reset();
    }
    for (auto bytes = block.Bytes(); !bytes.empty();) {
        const size_t at = written % Capacity() * format.FrameBytes(), count = std::min(bytes.size(), ring.size() - at);
        std::copy_n(bytes.data(), count, &ring[at]);
        bytes = bytes.subspan(count);
        written += count / format.FrameBytes();
    }
    // Taken from each block's own start, so that small errors don't add up.
    end = double(start) + double(block.Frames()) * timeOfFrame;
}

const TSoundBlock* TVisualRing::Find(Time time, size_t mostFrames)
{
    const double back = written ? std::round((end - double(time)) / timeOfFrame) : 0;
    // At 48000 Hz and normal speed, 10 ms before the end is 480 frames back. Less than one frame
    // back hasn't come yet; more than the ring holds is overwritten.
    if (back < 1 || back > double(std::min(written, Capacity())))
        return nullptr;
    found.Reshape(format, std::min(mostFrames, size_t(back)));
    const auto to = found.Bytes();
    const size_t at = (written - size_t(back)) % Capacity() * format.FrameBytes();
    const size_t beforeWrap = std::min(to.size(), ring.size() - at);
    std::copy_n(ring.data(), to.size() - beforeWrap, std::copy_n(&ring[at], beforeWrap, to.data()));
    return &found;
}

const TSoundBlock* TVisualRing::NextStretch(Time now)
{
    constexpr Time servesFor = 50 * millisecond;
    if (lastStretch && std::abs(now - *lastStretch) < servesFor)
        return nullptr;
    // A miss leaves `lastStretch` as it was, so the next call searches again.
    const TSoundBlock* stretch = Find(now, size_t(format.Rate));
    if (stretch)
        lastStretch = now;
    return stretch;
}
