// The picture filters. Each picture passes them once: before it is resized if it is, else afterwards. Only
// post-processing looks for rows and blocks as they were coded, so it comes before a picture is turned.
//
// They work in place on 8-bit 4:2:0 in limited range. Of a row, `VisibleWidth` columns are picture; the rest is memory
// that may be read and written. Planes may be exchanged with those of a picture of the same size.
#pragma once

#include "filterbase/graph/DecoderLink.h"
#include "video/transform/PicturePlugIns.h"

struct TPlanarImage;
struct TVideoFilterSettings;

// The filters' settings as they stood at one moment.
struct TFilterChoice {
    TFilterChoice() = default;
    TFilterChoice(const TVideoFilterSettings& settings, bool postProcessesAfterResize,
        const TPicturePlugIns::TChoice& plugIns = {}, bool leavesRowsAlone = false);

    bool HasWork() const; // false: the picture needn't be copied for them

    std::shared_ptr<const TVideoFilterSettings> Settings; // null: all are off, or ignored
    bool PostProcesses = false;
    bool Deinterlaces = false; // among that
    bool PostProcessesAfterResize = false;
    bool DrawsHistogram = false;
    TPicturePlugIns::TChoice PlugIns;
};

class TFilterPasses {
public:
    TFilterPasses();
    ~TFilterPasses();

    TDecoderQuantisers Quantisers; // of the picture in hand

    void PostProcessBeforeTurn(TPlanarImage& frame, const TFilterChoice& choice);
    void RunFiltersBeforeResize(TPlanarImage& frame, const TFilterChoice& choice);
    void RunFiltersAfterResize(TPlanarImage& frame, const TFilterChoice& choice);

    void Forget();  // the next picture doesn't follow the last
    void Release(); // all that the filters hold

private:
    struct TFilters;
    enum TStage { BeforeTurn, BeforeResize, AfterResize, StageCount };
    void Run(TPlanarImage& frame, const TFilterChoice& choice, TStage stage, bool postProcesses, bool enhances);
    void RunPlugIns(TPicturePlugIns::TPlace place, TPlanarImage& frame, const TFilterChoice& choice) const;
    TPlanarImage& WorkImage(const TPlanarImage& frame, TStage stage);

    std::unique_ptr<TFilters> filters;                      // made when the first of them is on
    bool isPostProcessingDone = false, isChainDone = false; // for the picture in hand
    bool isFirst = true;
};
