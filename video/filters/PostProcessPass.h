// Deinterlacing, and the six deblockers in their order. A step that fails leaves the picture as it was.
#pragma once

#include "filterbase/PostProcessor.h"
#include "video/filters/Deblocker.h"
#include "video/filters/Deinterlacers.h"
#include "video/filters/Levels.h"
#include "video/filters/NoiseReducer.h"

struct TDecoderQuantisers;
struct TVideoFilterSettings;

class TPostProcessPass {
public:
    // Where libpostproc is missing, or not to be used, the player's own filters do its work.
    explicit TPostProcessPass(bool mayUseLibrary = true)
        : mayUseLibrary(mayUseLibrary)
    {
    }

    static bool Deinterlaces(const TVideoFilterSettings& settings);
    static bool HasWork(const TVideoFilterSettings& settings);

    // `work` is as large as `frame`, and they exchange planes.
    void PostProcessPicture(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings,
        const TDecoderQuantisers& decoded);
    void Forget(); // the pictures so far

private:
    bool UsesLibrary() const { return mayUseLibrary && TPostProcessor::IsThere(); }
    void Deinterlace(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings);
    void FillQuantisers(const TPlanarImage& frame, int strength, const TDecoderQuantisers& decoded);
    void ApplyPpPostprocess(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyItsStandIn(TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyNicDeblocker(TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyMpeg4Deblocker(TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyTransformDeblockers(TPlanarImage& frame, const TVideoFilterSettings& settings, bool hasDecoded);
    void ForgetNoise();
    void DeblockAsChosen(TPlanarImage& frame, const TVideoFilterSettings& settings, int flatInRow, int flatInColumn,
        bool stepsByQuantiser);
    void Deblock(TPlanarImage& frame, const TDeblocker::TJob& luma, const TDeblocker::TJob& chroma);

    const bool mayUseLibrary;
    TQuantiserTable lumaQuantisers, chromaQuantisers;
    TPostProcessor libraryDeinterlacer, libraryDeblocker, libraryNoiseReducer;
    TMotionDeinterlacer motionDeinterlacer;
    TDeblocker deblocker;
    TNoiseReducer noiseReducer;
    TLevelStretch levelStretch;
    TLibraryFilter fastSpp { "fspp" }, spp { "spp" }, pp7 { "pp7" };
};
