// A stream as the mixer sees it: a store of samples, and the rule which of them is heard when.
#pragma once

#include "platform/sound/SoundOutput.h"
#include "platform/sound/SoundStream.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>

struct SwrContext;

// Wakes the one who waits, or keeps him from falling asleep.
class Bell {
public:
    void Ring()
    {
        std::lock_guard hold(lock);
        isRung = true;
        rung.notify_one();
    }

    void Wait(std::chrono::seconds atMost)
    {
        std::unique_lock hold(lock);
        rung.wait_for(hold, atMost, [this] { return isRung; });
        isRung = false;
    }

private:
    std::mutex lock;
    std::condition_variable rung;
    bool isRung = false;
};

class MixedStream : public SoundStream {
public:
    explicit MixedStream(const SoundFormat& format);
    ~MixedStream() override;
    bool IsUsable() const { return resampler; } // no: a format that can't be mixed

    void SetLead(Time lead) override;
    size_t Room() const override;
    size_t Write(std::span<const std::byte> samples) override;
    bool WaitForRoom(size_t bytes, std::stop_token stop) override;
    void Start(Time heardAt, int fadeMs) override;
    void BeginWhole() override;
    void Hold(int fadeMs) override;
    void LeaveOut(Time length) override;
    void Finish(int fadeMs, Time from = 0) override;
    void MuteFrom(Time heardAt) override;
    bool Hurry(Time by) override;
    Time End() const override;
    Time TooLateBy() const override;
    bool GoOnWith(const std::shared_ptr<SoundStream>& next) override;
    void SetVolume(int hundredthsOfDecibel) override;
    void SetBalance(int hundredthsOfDecibel) override;
    void SetSpeed(double rate) override;
    bool IsUnheard() const override { return isUnheard; }

    // The mixer's side. One call of Mix is at most a hundredth of a second long.
    void Wakes(std::shared_ptr<Bell> whoMixes); // when it starts or ends
    OutputFormat Wanted() const;
    bool IsHeld() const;         // until Start
    bool WaitsForDevice() const; // that is being opened: its beginning isn't left out
    bool IsUnderWay() const;     // it has sounded for a while, and a break would be heard
    void Mix(std::span<float> into, const OutputFormat& to, Time heardAt); // adds what is to be heard from then on
    void SetUnheard(bool isSo) { isUnheard = isSo; }
    bool TakeChange();                   // something changed that is worth mixing anew
    void TakeBack(int frames, int rate); // the last ones of Mix are mixed again
    void WaitForData(Time until, std::chrono::milliseconds atMost);
    bool HasEnded() const;
    void Abandon(); // nobody will start or fill it any more

private:
    struct Loudness {
        float left = 1, right = 1;
        float Of(uint32_t speaker) const;
    };
    struct Entry {
        Time at;
        Time fade;
    };

    bool OpenResampler(const OutputFormat& to);
    int64_t FramesIn(Time time) const;
    int64_t RoomInFrames() const;
    void Store(const std::byte* samples, int64_t frames);
    void StoreRearranged(const std::byte* samples, int64_t frames);
    double FrameAt(Time time) const;
    Time EndOfWritten() const;
    bool IsWhole() const { return finishing || !next.expired(); } // nothing more will be written
    Time TimeOf(double frame) const;
    double Position() const;
    void Begin(Entry entry);
    void Synchronise(Time heardAt);
    bool IsFresh() const;
    bool MayBegin(Time late, Time heardAt) const; // with its first sample
    void JumpTo(double frame);
    int Resample(float* to, int frames);
    double SecondsTillMuted(Time from) const;
    double FadeAt(Time time) const;
    void AddFaded(std::span<float> into, int frames, Time from, Time until);
    void KeepWhatIsHeard();
    void Pause();
    void SetLoudness();

    // Fixed.
    const SoundFormat format;
    const int storedBytes; // of one frame in the store: interleaved, without 24-bit samples

    std::atomic<bool> isUnheard { false };

    // Guarded by lock.
    mutable std::mutex lock;
    std::shared_ptr<Bell> mixer;
    std::condition_variable_any moved; // room or data came
    std::vector<std::byte> store;      // a ring; frame n lies at n % capacity
    int64_t capacity;                  // frames
    std::optional<Time> lead;
    int64_t written = 0;
    int64_t read = 0; // the next frame for the resampler
    int64_t kept = 0; // the oldest one still here: what is heard now, for a hold goes back to it

    SwrContext* resampler = nullptr;
    OutputFormat output;
    double speed = 1;

    enum {
        Rests,  // not started, or held
        Begins, // started, and nothing was mixed since
        Plays,
        Fades, // out, to be held
    } phase = Rests;
    bool beginsWhole = false;
    bool changed = false;
    bool adrift = false;            // data came too late, or the speed changed: the clock says which sample is next
    std::optional<Time> silentFrom; // nothing is heard from then on; it has ended when that is past
    double startFrame = 0;          // the first one to be heard
    Time startAt = 0;               // when it is
    Time fadeIn = 0;                // its length, from startAt on
    Time late = 0;                  // against the clock, when it was last mixed
    Time mixedUntil = 0;            // the device has all that is heard before

    struct Holding {
        std::optional<Time> from; // when the fade begins; none: with the next piece
        Time fade = 0;
        int64_t returnTo = 0;        // where Start goes on
        std::optional<Entry> starts; // as soon as it is held
    };
    Holding holding;                 // while it fades
    std::weak_ptr<MixedStream> next; // begins when this one is at its end
    bool follows = false;            // another one without a gap

    struct Finishing {
        std::optional<double> from; // frame; none: with the next piece
        Time fade = 0;
    };
    std::optional<Finishing> finishing;
    double mutedFrom = std::numeric_limits<double>::infinity(); // frame

    int volume = 0, balance = 0;
    Loudness loudness, loudnessBefore;
    std::vector<float> resampled; // only while mixing
};
