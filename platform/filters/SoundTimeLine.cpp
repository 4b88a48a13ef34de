#include "platform/filters/SoundTimeLine.h"

#include "platform/filters/Ffmpeg.h"

#include <algorithm>

void SoundTimeLine::Expect(std::optional<Time> start)
{
    if (end == 0 && !leastNextStamp && start)
        end = *start;
}

Time SoundTimeLine::Place(std::optional<Time> stamp, int frames, int sampleRate)
{
    constexpr Time rounding = 2 * millisecond;
    const Time length = av_rescale(frames, second, sampleRate);
    Time start = end;
    if (stamp) {
        const bool stands = leastNextStamp && *stamp < *leastNextStamp;
        isCounting = (stands || isCounting) && *stamp < end - rounding;
        leastNextStamp = *stamp + length / 2;
        start = isCounting ? end : *stamp;
    }
    end = start + length;
    return start;
}

int FramesBeforeZero(Time start, int frames, int sampleRate)
{
    return start < 0 ? int(std::min<int64_t>(av_rescale(-start, sampleRate, second), frames)) : 0;
}
