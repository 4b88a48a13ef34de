// One short talk with the sound server. After a second, or when told to stop, nothing is answered any more.
#pragma once

#include "platform/sound/SoundDevices.h"
#include "platform/sound/SoundOutput.h"

#include <chrono>
#include <stop_token>

struct pa_context;
struct pa_mainloop;
struct pa_operation;

class SoundServer {
public:
    explicit SoundServer(std::stop_token stop);
    ~SoundServer();
    SoundServer(const SoundServer&) = delete;
    SoundServer& operator=(const SoundServer&) = delete;

    bool Answers() const;
    std::vector<SoundDevice> Sinks();
    std::vector<SoundDevice> Sources();                          // microphones, lines, and what each sink plays
    bool Takes(const QString& sink, const OutputFormat& bursts); // without a name: the default one
    bool IsShared(const QString& sink); // another program has a stream there, if only a silent one
    std::optional<int> Volume(SoundLine line, const QString& device = {});
    void SetVolume(SoundLine line, int percent, const QString& device = {});

private:
    struct Control;
    std::optional<Control> Find(SoundLine line, const QString& device);
    std::optional<Control> FindSpeakers(const QString& device);
    bool Turn();
    void Await(pa_operation* operation);

    const std::stop_token stop;
    const std::chrono::steady_clock::time_point end;
    pa_mainloop* const loop;
    pa_context* const context;
};
