#include "filterbase/graph/SeekingPin.h"

#include <algorithm>

Result TSeekingPin::GetDuration(Time& duration)
{
    duration = Duration;
    return S_OK;
}

Result TSeekingPin::GetStopPosition(Time& stop)
{
    stop = Stop;
    return S_OK;
}

Result TSeekingPin::GetPositions(Time& current, Time& stop)
{
    current = Start;
    stop = Stop;
    return S_OK;
}

// The stop takes no flag but how it is meant. The start may carry others; what they ask for is the subclass's matter.
Result TSeekingPin::SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags)
{
    const uint32_t moves = currentFlags & AM_SEEKING_PositioningBitsMask;
    const uint32_t ends = stopFlags & AM_SEEKING_PositioningBitsMask;
    if (stopFlags != ends)
        return E_INVALIDARG;
    if (currentFlags && moves != AM_SEEKING_AbsolutePositioning && moves != AM_SEEKING_RelativePositioning)
        return E_INVALIDARG;
    if ((moves && !current) || (ends && !stop))
        return E_POINTER;

    if (moves)
        Start = std::max<Time>(moves == AM_SEEKING_RelativePositioning ? Start + *current : *current, 0);
    if (ends == AM_SEEKING_AbsolutePositioning)
        Stop = *stop;
    else if (ends)
        Stop = (ends == AM_SEEKING_IncrementalPositioning ? Start : Stop) + *stop;

    Result result = S_OK;
    if (ends)
        result = ChangeStop();
    if (moves)
        result = ChangeStart();
    return result;
}

Result TSeekingPin::SetRate(double rate)
{
    if (!(rate > 0))
        return E_INVALIDARG;
    nextRate = rate;
    return ChangeRate();
}

Result TSeekingPin::GetRate(double& rate)
{
    rate = nextRate;
    return S_OK;
}

void TSeekingPin::OnThreadStartPlay()
{
    Rate = nextRate;
    DeliverNewSegment(Start, Stop, Rate);
}

Result TSeekingPin::ChangeStart()
{
    Restart();
    return S_OK;
}

Result TSeekingPin::ChangeStop()
{
    if (Stop <= std::max<Time>(Start, 0))
        Restart();
    return S_OK;
}
