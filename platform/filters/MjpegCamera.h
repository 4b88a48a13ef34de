// A camera that sends JPEG pictures over HTTP. It states no times: each picture has that at which it comes.
#pragma once

#include "platform/filters/Container.h"

class MjpegCamera : public Container {
public:
    using Container::Container;

protected:
    int ReadPacket(AVPacket& packet) override;
    bool MayTimesJump() const override { return true; }
};
