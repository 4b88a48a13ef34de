// Compressed sound on its way to a receiver. It has the device alone, and a thread that feeds it.
#pragma once

#include "platform/sound/SoundOutput.h"
#include "platform/sound/SoundStream.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

class BurstStream : public SoundStream {
public:
    BurstStream(const QString& device, const SoundFormat& format);
    void Close();   // at once, and waits until the device is free
    void Abandon(); // nobody will start or fill it any more
    void Settle();  // as Mixer does

    void SetLead(Time lead) override;
    size_t Room() const override;
    size_t Write(std::span<const std::byte> burst) override; // a whole one, or nothing
    bool WaitForRoom(size_t bytes, std::stop_token stop) override;
    void Start(Time heardAt, int) override;
    void Hold(int) override;
    void LeaveOut(Time length) override; // in whole bursts
    void Finish(int fadeMs, Time from) override;
    Time End() const override;
    void SetVolume(int hundredthsOfDecibel) override; // only the least counts: silence
    void SetBalance(int) override { }
    void SetSpeed(double) override { }

private:
    struct Burst {
        int64_t first = 0; // frame
        std::vector<float> frames;
        int64_t End() const { return first + int64_t(frames.size()); }
    };
    void Run(const std::stop_token& stop);
    std::unique_ptr<SoundOutput> Open() const;
    bool TakeOrder();
    void Feed(SoundOutput& output, int space);
    const Burst* BurstAt(int64_t frame) const;
    void GoTo(int64_t frame);
    bool HasRoom() const { return !isFinishing && TimeOf(written - next) < lead; }
    Time TimeOf(int64_t frames) const { return frames * second / format.rate; }

    const QString device;
    const OutputFormat format;

    mutable std::mutex lock; // guards what follows
    std::condition_variable_any moved;
    std::deque<Burst> bursts; // from what is heard now
    Time lead = 2 * second;
    int64_t written = 0;
    int64_t next = 0;   // for the device
    Time nextHeard = 0; // when it is, while it plays
    bool playing = false;
    bool flows = false;     // one burst follows another
    bool takesBack = false; // what the device has taken and not played
    bool isSilent = false;
    bool isFinishing = false;
    Time clockedUntil = 0;

    std::jthread thread;
};
