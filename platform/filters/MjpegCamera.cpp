#include "platform/filters/MjpegCamera.h"

// What was sent during a pause has waited. It hurries by: pictures of the same time would be left out. So would those
// that come a little early, as their times are only counted in 25ths of a second.
int MjpegCamera::ReadPacket(AVPacket& packet)
{
    constexpr Time atOnce = 5 * millisecond;
    constexpr int mostEarly = 2; // a camera that sends faster mustn't fall behind
    const Time asked = MachineTime();
    if (const int error = Container::ReadPacket(packet); error < 0)
        return error;
    const bool hasWaited = MachineTime() - asked < atOnce;
    const int64_t last = lastTime[size_t(packet.stream_index)];
    if (last != AV_NOPTS_VALUE && (hasWaited || packet.dts <= last))
        packet.pts = packet.dts = hasWaited || last - packet.dts < mostEarly ? last + packet.duration : last;
    return 0;
}
