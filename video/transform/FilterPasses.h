// video/transform/FilterPasses.h
// The picture filters. Each picture passes them once: before it is resized if it is, else afterwards.
//
// They work in place on 8-bit 4:2:0 in limited range. Of a row, `VisibleWidth` columns are picture; the rest is memory
// that may be read and written. Planes may be exchanged with those of a picture of the same size.
#pragma once

struct TPlanarImage;
struct TTransformSettings;

class TFilterPasses {
public:
    static bool HaveWork(const TTransformSettings& settings); // false: the picture needn't be copied for them

    void RunFiltersBeforeResize(TPlanarImage& frame, const TTransformSettings& settings);
    void RunFiltersAfterResize(TPlanarImage& frame, const TTransformSettings& settings);

private:
    void RunEnhancementChain(TPlanarImage& frame, const TTransformSettings& settings);

    bool isChainDone = false; // for the picture in hand
};
