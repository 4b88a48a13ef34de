// Scales planar pictures between two fixed sizes, with linear interpolation.
#pragma once

#include "filterbase/Vectorised.h"
#include "filterbase/frames/PlanarImage.h"

#include <cstddef>
#include <cstdint>
#include <vector>

// One plane, or one field of it when the pitch is doubled.
struct TResizePlane {
    uint8_t* Pixels;
    ptrdiff_t Pitch; // bytes from row to row
    int RowSize;
    int Height;
};

class TSimpleResize {
public:
    // The sizes are those of the luma planes. A warp of 1 scales evenly; less spreads the middle of the picture and
    // squeezes its edges. `interlaced` scales the even and the odd rows apart.
    TSimpleResize(int oldWidth, int oldHeight, int newWidth, int newHeight, double horizontalWarp = 1,
        double verticalWarp = 1, bool interlaced = false);

    void Resize(const TPlanarImage& source, TPlanarImage& target); // all planes

    // Plane 0 is luma. The rows written; what the target has beyond the new size is left alone.
    int GetFrame_YV12(const TResizePlane& source, const TResizePlane& target, int plane);

private:
    struct TRow {
        int at; // of the source; then `weight` 256ths of the way to the next one
        int weight;
    };

    class TColumns {
    public:
        void Add(int64_t position, int oldWidth);
        void MakeGroups();
        int Count() const { return int(at.size()); }
        int End() const { return end; } // behind the last sample that they need
        void Pick(const uint8_t* row, uint8_t* target, int width) const;

    private:
        // Columns next to each other that come from 16 samples.
        struct TGroup {
            int first;
            TBytes16 order; // each column's two samples, counted from the first
        };

        int end = 0;
        std::vector<int> at;
        std::vector<uint16_t> weights;
        int groupLength = 0; // 8, or 4 when the picture shrinks a lot, or 0
        std::vector<TGroup> groups;
    };

    bool isInterlaced;
    std::vector<TRow> lumaRows, chromaRows;
    TColumns lumaColumns, chromaColumns;
    std::vector<uint8_t> row; // between two rows of the source
};
