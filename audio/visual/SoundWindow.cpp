#include "audio/visual/SoundWindow.h"

#include <algorithm>

void TSoundWindow::Put(const TSoundBlock& block)
{
    if (block.Frames() == 0)
        return;
    std::lock_guard hold(lock);
    stretch.Assign(block.Format(), block.Bytes());
    start = MachineTime();
    isSilent = false;
}

void TSoundWindow::FallSilent()
{
    std::lock_guard hold(lock);
    isSilent = true;
}

bool TSoundWindow::Take(size_t frames, TSoundBlock& window) const
{
    constexpr Time lingers = 200 * millisecond; // the next stretch may be late
    std::lock_guard hold(lock);
    if (stretch.Frames() == 0)
        return false;
    const TSoundFormat& format = stretch.Format();
    const Time elapsed = std::max<Time>(MachineTime() - start, 0);
    if (isSilent || elapsed > Time(stretch.Frames()) * second / format.Rate + lingers) {
        window.Reshape(format, frames);
        std::ranges::fill(window.Bytes(), std::byte(format.Depth == br8BitInteger ? 128 : 0));
        return true;
    }
    frames = std::min(frames, stretch.Frames());
    const size_t first = std::min(size_t(elapsed * format.Rate / second), stretch.Frames() - frames);
    window.Assign(format, stretch.Bytes().subspan(first * format.FrameBytes(), frames * format.FrameBytes()));
    return true;
}
