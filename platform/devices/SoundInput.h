// A microphone, a line or what a sink plays, as interleaved 32-bit floats. Used by one thread.
#pragma once

#include "platform/graph/Time.h"

#include <QString>

#include <memory>
#include <vector>

class SoundInput {
public:
    static constexpr int rate = 48000, channels = 2;

    static std::unique_ptr<SoundInput> Open(const QString& device); // "pulse:...", "alsa:..."; null: it can't be had
    virtual ~SoundInput() = default;

    // Waits a moment for what comes. `end`: when the last of it sounded. False: nothing will come any more.
    virtual bool Read(std::vector<float>& samples, Time& end) = 0;
};
