// They join a recording to what plays, as the capture options say, and end it when the item does. What happens is said
// on the screen. On the interface thread.
#pragma once

#include "capture/recording/Recording.h"
#include "engine/Listeners.h"

class PictureDecoder;
struct TPlayer;
struct TSoundTap;

class TRecorder : QObject, protected TPlayerListener {
public:
    ~TRecorder() override; // waits until its files are complete

    virtual bool Start(const QString& target) = 0; // false: there is nothing to record, and that was said
    void StopCapture(bool itemEnded = false);
    bool IsRecording() const { return current != nullptr; }
    TRecordingProgress Progress() const; // of the latest

protected:
    explicit TRecorder(TPlayer& player);

    // In this order, for Start.
    bool HasPicturesOrSaysNo() const;
    std::optional<TSoundFormat> SoundFormat() const;
    std::shared_ptr<TRecording> Begin(std::unique_ptr<IRecordingWriter> writer);
    void TapSound(bool afterProcessing, bool rewinds);
    void TapPictures(TVideoTransform::TWatcher who, TVideoTransform::TWatch watch);
    bool TapCodedPictures(); // false: the decoder doesn't show them
    void TakeCover();
    void RewindIfPaused();
    TRecording* Current() const { return current.get(); }

    virtual QString EndText(const TRecordingProgress& result) const = 0;
    void Heartbeat(bool isSlow) override;

    TPlayer& player;
    TCaptureOptions& options;
    bool isRewinding = false;
    bool waitsForRewinding = false; // before any picture is taken

private:
    void ItemCloses() override { StopCapture(); }
    TVideoTransform::TWatch WatchOf(TVideoTransform& transform) const;
    void FollowTransform();
    void TellWhatIsShown();
    void Ended(const TRecording& recording);

    std::shared_ptr<TRecording> current, latest;
    std::vector<std::shared_ptr<TRecording>> unfinished;
    std::shared_ptr<TSoundTap> soundTap;
    TVideoTransform::TWatcher watcher = TVideoTransform::CapturePlain;
    TVideoTransform::TWatch watch;
    std::weak_ptr<TVideoTransform> watched;
    std::weak_ptr<PictureDecoder> tapped;
};

class TSoundRecorder : public TRecorder {
public:
    explicit TSoundRecorder(TPlayer& player)
        : TRecorder(player)
    {
    }
    bool CanStart() const { return SoundFormat().has_value(); }
    bool Start(const QString& fileName) override;

private:
    void ItemEnded() override;
    QString EndText(const TRecordingProgress& result) const override;
};

// A clip is one piece of the film at normal speed: a seek or another rate ends it.
class TClipRecorder : public TRecorder {
public:
    explicit TClipRecorder(TPlayer& player)
        : TRecorder(player)
    {
    }
    bool Start(const QString& fileName) override;

private:
    void ItemEnded() override { StopCapture(true); }
    void Seeks(Time position) override;
    void StepsOn(Time) override { } // it goes on
    void Heartbeat(bool isSlow) override;
    QString EndText(const TRecordingProgress& result) const override;
};

class TSeriesRecorder : public TRecorder {
public:
    explicit TSeriesRecorder(TPlayer& player)
        : TRecorder(player)
    {
    }
    bool Start(const QString& folder) override; // with its "/"

private:
    QString EndText(const TRecordingProgress& result) const override;
};
