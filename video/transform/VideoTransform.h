// The player's own filter between a film's decoder and its renderer. It turns, crops, resizes and recolours the picture
// and draws into it. A picture to which nothing is to be done goes on as it came, with the decoder's own planes.
//
// The public operations are for any thread. While the film is paused, what they change is drawn into the picture that
// is on the screen.
#pragma once

#include "filterbase/FilterContext.h"
#include "filterbase/graph/DecoderLink.h"
#include "platform/graph/Formats.h"
#include "platform/graph/Roles.h"
#include "platform/graph/TransformFilter.h"
#include "subtitles/draw/CaptionPicture.h"

#include <deque>
#include <functional>

class TFrameMaker;
class TOverlays;
class TPicturePlugIns;
class TStillTimer;
struct Frame;
struct TFramePlan;
struct TOutputOptions;
struct TOverlayScene;
struct TTransformOptions;
struct TVideoFilterSettings;
struct TPlanarImage;

inline constexpr Guid CLSID_VideoTransform = "{011192EE-BA95-49F1-BCBE-6D01AF2FA223}"_guid;

// Frame steps without guessing: pictures needn't follow each other evenly.
class IVideoFrameStep {
public:
    virtual ~IVideoFrameStep() = default;

    // Where to seek to for the picture on the screen or the one beside it. Nothing: the next one hasn't come by yet.
    enum TStep { Back = -1, Stay, On };
    virtual std::optional<Time> PlaceAfter(TStep step) = 0;

    // The film was late, and pictures behind the one on the screen were left out. A seek to where it stands brings
    // them.
    virtual bool LacksNext() = 0;

    // Goes on to the next picture without a seek, while paused. False: it doesn't wait behind the one on the screen.
    virtual bool StepOn() = 0;
};

// For pictures that the player makes itself.
struct TTransformFlags {
    bool AcceptCommonInputFormats = false; // whatever a person has switched off
    bool NeverResizes = false;             // nor turns
    bool NoSpaces = false;
};

struct TTransformFacts {
    QString InputFormat; // "YV12"
    QSize InputSize;     // as it is turned
    QString OutputFormat;
    QSize OutputSize;
    int OutputStride = 0; // pixels
    int OutputBits = 0;   // of a pixel
    QRect Video;          // the film inside the output; it may reach over the edges
    int64_t Frames = 0;   // delivered, counted from the start of the film
    int64_t Passed = 0;   // delivered, whatever seeks there were
};

// What a watcher is told beside the picture, whose range is always the limited one.
struct TWatchedSample : SampleProperties {
    Time Position = 0; // in the media
    Colour::Matrix Matrix = Colour::Matrix::Unknown;
    TCaptionArea Area;        // of this picture
    bool HasCaptions = false; // they are drawn into it
    bool IsStill = false;     // it has come by before
    std::shared_ptr<const Frame> Decoded =
        nullptr;              // of a grabbed one that nothing has changed, and may have finer colours
    bool KeepsFields = false; // the type says whether it has any
    Time Began = 0;           // of a grabbed one; before its position, where a seek led into the middle of it
};

class TVideoTransform : public TransformFilter, public IVideoFrameStep, public IStepping {
public:
    // Without plug-ins it has none.
    explicit TVideoTransform(
        const TFilterContext& context, TTransformFlags flags = {}, std::shared_ptr<const TPicturePlugIns> plugIns = {});
    ~TVideoTransform() override;
    Guid ClassId() const override { return CLSID_VideoTransform; }

    TTransformFacts Facts() const;

    // Texts, the information, the panel image and the controls: video/transform/Overlays.h.
    TOverlays& Overlays();

    void SetCaptionSource(std::shared_ptr<ICaptionSource> source); // null: none
    void DeinterlaceAnyway() { leavesRowsAlone = false; }          // before it streams: whatever the pictures say
    void SetHasCaptions(bool has);                                 // margins may depend on it
    void ShowStillAgain();                                         // after the screen was another's
    void RedrawFrame(); // after a setting or the captions have changed; a running film needs none

    // For a source that delivers a picture once and then rests: it is asked whenever that must be drawn again.
    void SetRestingSource(std::function<void()> deliverAgain);

    // Are shown each picture, on the streaming thread and under the transform's lock. An empty one is taken away.
    // The grabbing ones also see a paused film's picture, at once and whenever it is drawn again.
    enum TWatcher { CapturePlain, CaptureDrawn, GrabPlain, GrabDrawn, GrabDrawnForWindow, WatcherCount };
    using TWatch = std::function<void(const TPlanarImage& picture, const TWatchedSample& sample)>;
    void Watch(TWatcher who, TWatch watch);

    // Shows the picture that is on the screen, with or without what is drawn into it, on the caller's thread. It waits
    // for the picture that is being made. False: there is none.
    bool GrabShown(bool isDrawn, const TWatch& watch);
    std::optional<Time> ShownPosition(); // of that picture, in the media; it never waits

    std::optional<Time> PlaceAfter(TStep step) override;
    bool LacksNext() override;
    bool StepOn() override;
    void StepTo(Time) override { RedrawFrame(); } // settings may have changed since that picture was made

    Result Pause() override;
    Result Run(Time start) override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override;
    Result SetOutputType(const MediaType& type) override;
    Result Connected(Pin& pin) override;
    void Disconnected(Pin& pin) override;
    Result StartStreaming() override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void NewSegment(Time start, Time stop, double rate) override;
    void Reset() override;
    void Lateness(Time by) override;

private:
    struct TPassed;
    using TPlan = std::shared_ptr<const TFramePlan>;

    unsigned Revision() const;
    TFramePlan MakePlan(std::shared_ptr<const MediaType> input) const;
    TPlan PlanFor(const std::shared_ptr<const MediaType>& input);
    TOverlayScene NextScene(const TFramePlan& plan, Time position);
    TOverlayScene LayOver(const TOverlayScene& scene, const TFramePlan& plan, bool atOnce);
    bool IsLeftOut(const Sample& sample) const;
    TDecoderQuantisers QuantisersOfDecoder() const;
    void Remember(std::shared_ptr<TPassed> picture);
    std::shared_ptr<TPassed> OnScreen();
    bool IsStill() const;
    bool IsSlow() const;
    bool ComesSoon() const; // the next picture, while it runs
    bool IsWaiting() const; // while it runs, for a picture that is late or won't come
    bool RepaintStill();
    void AskRestingSource();

    const TTransformOptions& options;
    const TOutputOptions& outputs;
    const TVideoFilterSettings& filters;
    const TTransformFlags flags;
    const std::shared_ptr<const TPicturePlugIns> plugIns;
    const std::unique_ptr<TOverlays> overlays;
    std::atomic<bool> hasCaptions = false;
    std::atomic<bool> forcesYV12 = false;
    // Deinterlacing was on before this film, and no picture of it has said yet that it needs that.
    std::atomic<bool> leavesRowsAlone;
    std::atomic<bool> hasStreamEnded = false;
    std::atomic<bool> restsAtEnd = false; // there is a `last`
    std::atomic<bool> wasLate = false;    // since the last seek
    std::atomic<Time> gap = 0;            // between the last two pictures; long ones are in recorded screens
    int buffersAbove = 0;                 // fixed while it streams

    // The stream's thread only: the last picture that was made, how long filters took over it, and how late it came.
    Time lastStart = 0, filterTime = 0, lateBy = 0;

    // Held while a picture is made, never while one is delivered.
    std::mutex frameLock;
    const std::unique_ptr<TFrameMaker> maker;
    TPlan plan;
    unsigned planRevision = 0;

    // Held for moments, so that the interface never waits for a picture; inside the other.
    mutable std::mutex lock;
    std::deque<std::shared_ptr<TPassed>> passed; // the one on the screen, and those that wait behind it
    std::shared_ptr<TPassed> last;               // of a film that has stopped at its end: the screen still shows it
    std::shared_ptr<ICaptionSource> captions;
    std::weak_ptr<IVideoDecoderObject> linkedDecoder;
    std::function<void()> askSource;
    QRect video;
    int64_t frames = 0, framesPassed = 0;
    std::atomic<Time> lastMade = 0; // the latest picture, by the machine's clock; 0: its source draws it anew itself

    const std::unique_ptr<TStillTimer> repaintTimer; // the last, so that its thread ends first
};
