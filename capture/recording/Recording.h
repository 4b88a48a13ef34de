// One recording on its way: the streaming threads put in copies, and a worker gives them to a writer. When the writer
// can't keep up, pictures are left out, never sound.
#pragma once

#include "audio/SoundBlock.h"
#include "capture/CapturedPicture.h"
#include "capture/recording/CodedPictures.h"

#include <condition_variable>
#include <deque>

struct TRecordingProgress {
    QString FileName;
    Time Length = 0;
    int64_t Pictures = 0, LeftOut = 0;
    int64_t Bytes = 0;
    QString Failure; // for a person; it has ended the recording
};

// On the worker. All may throw ECaptureFailure. Positions are those in the media.
class IRecordingWriter {
public:
    virtual ~IRecordingWriter() = default;
    virtual void Begin() { }
    virtual void WritePicture(TCapturedPicture /*picture*/) { }
    virtual void WriteCoded(TCodedPicture /*picture*/) { }
    virtual void WriteSound(TSoundBlock /*block*/, Time /*position*/) { }
    virtual void LeaveOutBehind(Time /*position*/) { } // of the coded pictures, before the end
    virtual void End(bool itemEnded) = 0;
    virtual TRecordingProgress Progress() const = 0; // without a name: nothing came, and there is no file
};

class TRecording {
public:
    // Returns at once. `ended` hears on the interface thread that the file is complete, or has failed.
    static std::shared_ptr<TRecording> Start(
        std::unique_ptr<IRecordingWriter> writer, std::function<void(const TRecording&)> ended);

    // On any thread.
    void TakePicture(const TPlanarImage& picture, const TWatchedSample& sample);
    void TakeCoded(TCodedPicture picture); // none of these is left out
    void TakeSound(const TSoundBlock& block, Time position);
    void HoldUnseenPictures(); // Stop drops those that weren't shown yet, as far as others don't need them
    void HasShown(std::optional<Time> position); // none: that isn't known, and nothing is held
    void HoldLatestSound();                      // till it has been heard, so that a seek can take it back
    void TakeBackSound(Time from);               // of what is held
    void Stop(bool itemEnded = false);           // what waits is still written
    TRecordingProgress Progress() const;

    void WaitUntilOver(); // after Stop; it gives up a writer that doesn't get on

private:
    void Work(IRecordingWriter& writer);
    bool WriteNext(IRecordingWriter& writer);
    bool HasPictureToWrite() const;

    mutable std::mutex lock; // guards what follows
    std::condition_variable changed;
    std::deque<TCapturedPicture> pictures;
    std::deque<TCodedPicture> coded;
    std::deque<std::pair<TSoundBlock, Time>> sound, held;
    size_t pictureBytes = 0, codedBytes = 0, soundBytes = 0;
    int64_t leftOut = 0, steps = 0;
    bool holdsLatest = false;
    std::optional<Time> shownUntil; // none: no picture is held
    bool isStopped = false, hasItemEnded = false, isOverrun = false, isOver = false;
    TRecordingProgress progress;
};
