#include "platform/filters/RtspCamera.h"

#include "platform/filters/OpenedFilm.h"

#include <algorithm>

int RtspCamera::ReadPacket(AVPacket& packet)
{
    constexpr std::chrono::seconds longestSilence { 10 };
    constexpr Time atOnce = 5 * millisecond, longAgo = 5 * second;
    for (;;) {
        source->Servers->WaitFor(longestSilence);
        const Time asked = MachineTime();
        if (const int error = Container::ReadPacket(packet); error < 0) {
            if (!AskAgain())
                return error;
            continue;
        }
        // It was sent while the net was down or the film stood, and has waited since. All that follows would be as
        // late.
        const bool isOld = NoteDelay(packet) > longAgo && MachineTime() - asked < atOnce;
        if (!isOld)
            return 0;
        leastDelay.reset();
        if (!Reopen()) // some cameras refuse a second connection: better late than never
            return 0;
        av_packet_unref(&packet);
    }
}

// How much later it comes than the fastest one.
Time RtspCamera::NoteDelay(const AVPacket& packet)
{
    const Time time = TimeOf(packet);
    if (packet.stream_index != mainStream || time == noTime)
        return 0;
    const Time delay = MachineTime() - time;
    leastDelay = std::min(leastDelay.value_or(delay), delay);
    return delay - *leastDelay;
}

// One that was switched off and on begins anew.
bool RtspCamera::AskAgain()
{
    if (std::ranges::any_of(lastTime, [](int64_t time) { return time != AV_NOPTS_VALUE; })) // since it was asked last
        givesUpAt = std::chrono::steady_clock::now() + OpenedFilm::ToGoOn;
    source->Servers->WaitFor(std::chrono::ceil<std::chrono::seconds>(givesUpAt - std::chrono::steady_clock::now()));
    leastDelay.reset();
    while (source->Servers->Rest()) {
        if (Reopen())
            return true;
    }
    return false;
}
