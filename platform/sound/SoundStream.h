// platform/sound/SoundStream.h
// One source of sound among several that are mixed into the device's stream. It lives on after the
// graph that filled it has gone, so that one item can fade out while the next fades in.
#pragma once

#include "platform/graph/Result.h"
#include "platform/graph/Time.h"

#include <QString>

#include <memory>
#include <span>
#include <vector>

struct SoundDevice {
    QString id; // a card, "null", or "file:out.wav"
    QString name;
};

std::vector<SoundDevice> SoundDevices();

class SoundStream {
public:
    static std::shared_ptr<SoundStream> Open(const QString& device, const struct WaveFormat& format, Result& result);

    size_t Room() const; // bytes that Write takes now
    void Write(std::span<const std::byte> samples);
    void Start(Time heardAt, int fadeMs); // on the machine's clock; the mixer stretches to stay on it
    void Hold(int fadeMs);                // fades, and keeps what was not heard
    void Finish(int fadeMs);              // fades, and lets the stream end by itself
    Time End() const;                     // when the last byte written is heard

    void SetVolume(int hundredthsOfDecibel); // -10000 to 0
    void SetBalance(int hundredthsOfDecibel);
    void SetSpeed(double rate); // pitch follows
};
