#include "platform/filters/SoundTimeLine.h"

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/FilterGraph.h"

#include <algorithm>

SoundTimeLine::SoundTimeLine(const Filter& decoder)
    : decoder(&decoder)
{
}

// That of an album has ended by then.
bool SoundTimeLine::HasPicture() const
{
    return decoder->Graph() && std::ranges::any_of(decoder->Graph()->Filters(), [](const auto& filter) {
        const auto renderer = Query<IRenderer>(filter);
        return renderer && !renderer->HasEnded() && Query<IBasicVideo>(filter);
    });
}

void SoundTimeLine::Expect(std::optional<Time> start)
{
    if (end == 0 && !leastNextStamp && start)
        end = *start;
}

Time SoundTimeLine::Place(std::optional<Time> stamp, int frames, int sampleRate)
{
    constexpr Time rounding = 2 * millisecond, unnoticed = 10 * millisecond, evenFor = second / 2;
    const Time length = av_rescale(frames, second, sampleRate);
    Time start = end;
    if (stamp) {
        const bool stands = leastNextStamp && *stamp < *leastNextStamp;
        isCounting = (stands || isCounting) && *stamp < end - rounding;
        if (std::abs(end - *stamp - behind) > rounding) {
            behind = end - *stamp;
            behindSince = end;
        }
        if (isCounting && behind > unnoticed && end - behindSince > evenFor && HasPicture())
            isCounting = false;
        isLone = leastNextStamp && !isLone && length < second / 20 && std::abs(*stamp - end - length) <= rounding;
        leastNextStamp = *stamp + length / 2;
        start = isCounting || isLone ? end : *stamp;
    }
    end = start + length;
    return start;
}

int FramesBeforeZero(Time start, int frames, int sampleRate)
{
    return start < 0 ? int(std::min<int64_t>(av_rescale(-start, sampleRate, second), frames)) : 0;
}
