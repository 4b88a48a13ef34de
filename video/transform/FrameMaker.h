// Makes the sample that leaves the transform of the one that came, with no more copies than it takes: none if nothing
// is to be done, else one into the working picture, which itself goes on. Not for two threads at once.
#pragma once

#include "video/transform/FramePath.h"
#include "video/transform/OverlayBlender.h"
#include "video/transform/Overlays.h"
#include "video/transform/PictureTypes.h"
#include "video/transform/VideoTransform.h"

// What becomes of the pictures of one type under one state of the settings.
struct TFramePlan {
    TFramePlan(std::shared_ptr<const MediaType> input, const TTransformSettings& settings,
        const std::vector<TOutputLayout>& layouts);

    std::vector<MediaType> Offers() const; // best first
    void ChooseAmongOffers(const InputPin& renderer);
    TCaptionArea CaptionArea() const { return { Geometry.Output, Geometry.Video, Geometry.PixelShape() }; }

    const std::shared_ptr<const MediaType> Input;
    const TTransformSettings Settings;
    const TGeometry Geometry;
    const TPictureShape Shape; // of the working picture

    // What the renderer takes; null: not that.
    std::shared_ptr<const MediaType> Untouched; // the input's own layout
    std::shared_ptr<const MediaType> Worked;    // the first of the layouts that are offered

private:
    std::optional<MediaType> UntouchedType() const;

    const std::vector<TOutputLayout> layouts;
};

class TFrameMaker {
public:
    TFrameMaker();

    std::array<TVideoTransform::TWatch, TVideoTransform::WatcherCount> Watchers;
    Time Position = 0; // of the picture that is made next; for the watchers
    TFilterPasses& Passes() { return path.Passes; }

    // Null: the picture can't be read, or the renderer takes no layout. A still is a picture that is made once more:
    // nothing captures it, and filters see it once for each plan however often it is drawn on.
    SampleRef Make(const SampleRef& input, const std::shared_ptr<const TFramePlan>& plan, const TOverlayScene& scene,
        bool isStill);

    // Makes a still for this one watcher. False: the picture can't be read.
    bool Show(const SampleRef& input, const std::shared_ptr<const TFramePlan>& plan, const TOverlayScene& scene,
        const TVideoTransform::TWatch& watch);

private:
    class TPool;
    using TWorking = std::shared_ptr<TPlanarImage>;

    bool IsWatched(bool isStill) const;
    TWatchedSample Describe(const Sample& input, const TFramePlan& plan, bool isStill) const;
    void Tell(TVideoTransform::TWatcher who, const TPlanarImage& picture, const TWatchedSample& sample) const;
    void TellAsSeen(
        TVideoTransform::TWatcher who, const TPlanarImage& picture, TWatchedSample sample, TOrientation turn);
    const TPlanarImage& AsSeen( // turned by what comes later
        const TPlanarImage& picture, TWatchedSample& sample, TOrientation turn);
    bool Process(const SampleRef& input, const TFramePlan& plan, TPlanarImage& working, bool isStill);
    bool ProcessStill(const SampleRef& input, const std::shared_ptr<const TFramePlan>& plan, TPlanarImage& working);
    void DrawOverlays(TPlanarImage& working, const TOverlayScene& scene, const TFramePlan& plan, TWatchedSample sample);
    SampleRef DeliverFrame(TWorking working, const TFramePlan& plan);
    SampleRef Converted(const Frame& picture, const TFramePlan& plan);

    TFramePath path;
    TOverlayBlender blender;
    TLayoutConverter converter;
    std::unique_ptr<TPlanarImage> turned; // for who captures it
    const std::shared_ptr<TPool> workingPictures;
    const std::shared_ptr<Allocator> buffers; // of other layouts than the working picture's

    struct {
        std::weak_ptr<Sample> Of;
        std::shared_ptr<const TFramePlan> Plan;
        std::unique_ptr<TPlanarImage> Picture; // before anything is drawn on it
    } still;
};
