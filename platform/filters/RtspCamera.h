// A camera or a station over RTSP. libavformat asks no such server twice, so this does.
#pragma once

#include "platform/filters/Container.h"

class RtspCamera : public Container {
public:
    using Container::Container;

protected:
    int ReadPacket(AVPacket& packet) override;
    bool MayTimesJump() const override { return true; }

private:
    Time NoteDelay(const AVPacket& packet);
    bool AskAgain();

    std::optional<Time> leastDelay; // between the camera's clock and this machine's, since it was asked last
    std::chrono::steady_clock::time_point givesUpAt; // asking it again
};
