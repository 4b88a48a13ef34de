// Deinterlacing, and the six deblockers in their order. A step that fails leaves the picture as it was.
#pragma once

#include "filterbase/PostProcessor.h"
#include "video/filters/Deblocker.h"
#include "video/filters/Deinterlacers.h"

struct TDecoderQuantisers;
struct TVideoFilterSettings;

class TPostProcessPass {
public:
    static bool Deinterlaces(const TVideoFilterSettings& settings);
    static bool HasWork(const TVideoFilterSettings& settings);
    static bool IsDeinterlacerMissing(int mode); // it is one of libpostproc's, which isn't there
    static bool IsDeblockerMissing(const TVideoFilterSettings& settings); // the only one that is on

    // `work` is as large as `frame`, and they exchange planes.
    void PostProcessPicture(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings,
        const TDecoderQuantisers& decoded);
    void Forget(); // the pictures so far

private:
    void Deinterlace(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings);
    void FillQuantisers(const TPlanarImage& frame, int strength, const TDecoderQuantisers& decoded);
    void ApplyPpPostprocess(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyNicDeblocker(TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyMpeg4Deblocker(TPlanarImage& frame, const TVideoFilterSettings& settings);
    void ApplyTransformDeblockers(TPlanarImage& frame, const TVideoFilterSettings& settings, bool hasDecoded);
    void Deblock(TPlanarImage& frame, const TDeblocker::TJob& luma, const TDeblocker::TJob& chroma);

    TQuantiserTable lumaQuantisers, chromaQuantisers;
    TPostProcessor libraryDeinterlacer, libraryDeblocker, noiseReducer;
    TMotionDeinterlacer motionDeinterlacer;
    TDeblocker deblocker;
    TLibraryFilter fastSpp { "fspp" }, spp { "spp" }, pp7 { "pp7" };
};
