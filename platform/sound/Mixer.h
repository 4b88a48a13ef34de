// Mixes the streams of one device on a thread of its own. The device is opened with the first stream and closed soon
// after the last one. Streams of another format open it anew, once they are alone, unless a break would be heard.
#pragma once

#include "platform/sound/MixedStream.h"
#include "platform/sound/PeakLimiter.h"
#include "platform/sound/SoundOutput.h"

#include <thread>

class Mixer {
public:
    explicit Mixer(const QString& device);
    ~Mixer();

    // While the device is missing the usual one plays, if it may stand in.
    void Add(std::shared_ptr<MixedStream> stream, bool mayStandIn = true);
    void Close();  // ends what still plays, and waits until the device is free
    void Settle(); // waits until a device that the clock drives has got all up to now

private:
    void Run();
    std::unique_ptr<SoundOutput> OpenNext();
    void LookForCard();
    bool IsStalled();
    bool IsUnheard(Time more);
    SoundOutput& Output();
    bool FollowFormat();
    void OpenClocked(Time from);
    int TakeBackIfChanged(SoundOutput& from);
    std::vector<std::shared_ptr<MixedStream>> Streams();
    void BlendWithReplaced(size_t channels);
    void MixInto(SoundOutput& output, int frames);
    void Rest(SoundOutput& output);
    bool MayStop();

    const QString device;
    const bool clocked; // the clock alone drives it
    std::atomic<bool> mayStandIn { true };

    const std::shared_ptr<Bell> bell = std::make_shared<Bell>();
    std::mutex lock;
    std::condition_variable changed;
    std::vector<std::shared_ptr<MixedStream>> streams;
    std::chrono::steady_clock::time_point lastBusy;
    bool running = false;
    bool closing = false;
    Time mixedUntil = 0;

    // The thread's own.
    std::unique_ptr<SoundOutput> output;  // of the device; none: it isn't there
    std::unique_ptr<SoundOutput> silence; // meanwhile
    bool standsIn = false;                // the usual card, for one that isn't there
    Time unheard = 0;                     // so much was mixed while there was no device at all
    std::chrono::steady_clock::time_point nextTry;
    std::chrono::steady_clock::time_point lastTaken; // when the device last had room
    std::chrono::steady_clock::time_point lastHeard; // when a stream last wasn't held
    bool hasRested = false;
    int attempt = 0;
    OutputFormat wanted;
    int files = 0; // that were begun in this run
    std::vector<float> mixed;
    PeakLimiter limiter;
    std::vector<float> recent;   // what was written lately
    std::vector<float> replaced; // the part of it that was taken back

    std::thread thread;
};
