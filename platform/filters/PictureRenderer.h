// Shows uncompressed pictures on a screen, each at its time. Without a screen it only keeps the time.
#pragma once

#include "platform/gpu/Screen.h"
#include "platform/graph/RendererFilter.h"

inline constexpr Guid CLSID_VideoRenderer = "{70E102B0-5556-11CE-97C0-00AA0055595A}"_guid;

// The screen on which a filter shows its pictures. From any thread; null makes it let go at once, as who hands the
// screen to the next graph wants it.
class IPictureTarget {
public:
    virtual ~IPictureTarget() = default;
    virtual void SetScreen(std::shared_ptr<Screen> screen) = 0;
};

// For a filter above that draws on a paused picture. From any thread, also while the stream waits in the renderer.
class IShownPicture {
public:
    virtual ~IShownPicture() = default;
    virtual SampleRef ShownSample() const = 0; // on the screen now, not the last one received; null: none
    // Takes the place of `before` at once, unless another has. The sample carries its type.
    virtual void ShowStill(SampleRef sample, const SampleRef& before) = 0;
};

// The planes of an uncompressed sample, which it keeps alive. Without planes: the sample is too short.
Frame FrameOf(const SampleRef& sample);

class PictureRenderer : public RendererFilter,
                        public IBasicVideo,
                        public IPictureTarget,
                        public IShownPicture,
                        public IStepping {
public:
    PictureRenderer();
    ~PictureRenderer() override;
    Guid ClassId() const override { return CLSID_VideoRenderer; }

    Result Pause() override;
    Result Run(Time start) override;
    void StepTo(Time streamTime) override;
    bool IsReady() const override { return !wantsNext && RendererFilter::IsReady(); }

    QSize VideoSize() const override;
    QSize PreferredAspectRatio() const override;
    Time AvgTimePerFrame() const override;
    QRect DestinationPosition() const override;
    Result SetDestinationPosition(const QRect& place) override;
    Result GetCurrentImage(QImage& image) const override;
    void SetScreen(std::shared_ptr<Screen> screen) override;
    SampleRef ShownSample() const override;
    void ShowStill(SampleRef sample, const SampleRef& before) override;

protected:
    // On the streaming thread, before the screen gets the picture of that media time. On the graph's when a step shows
    // one that the screen has already.
    virtual void PictureComes(Time /*position*/, Time /*due*/) { }

    bool AcceptsInput(const MediaType& type) const override;
    Result SetInputType(const MediaType& type) override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Reset() override;

private:
    std::shared_ptr<Screen> CurrentScreen() const;
    void LeaveScreen();
    void Show(const Frame& frame, Time due);
    SampleRef OnScreen() const; // with screenLock held

    // Streaming thread.
    bool hasShown = false; // since the last flush
    Time lastEnd = 0;
    bool isSizeNew = false; // and the graph's owner hasn't been told

    // Guarded by screenLock. A screen's operations return at once, so they may be called under it.
    mutable std::mutex screenLock;
    std::shared_ptr<Screen> screen;
    Time heldAt = 0;                     // the start on the machine's clock that the held pictures were given
    bool hasGiven = false;               // a picture to this screen; until then it shows another film's
    std::atomic<bool> wantsNext = false; // a paused film steps to a picture that is on its way; read without the lock
};
