// Deblocking and deringing as in ISO/IEC 14496-2 (MPEG-4 part 2), annex F.3, in place.
#pragma once

#include "video/filters/PixelPlane.h"

struct TQuantiserTable;

class TDeblocker {
public:
    struct TJob {
        bool Horizontal = false; // smooths along the rows, across upright block edges
        bool Vertical = false;
        bool Dering = false;
        int FlatInRow = 6, FlatInColumn = 6; // of the nine steps across an edge, so many small ones make a flat area
        bool StepsByQuantiser = false;       // a small step is then up to half the quantiser and one, else up to two
    };

    // `blockSize`: how many of the plane's pixels, each way, have one quantiser.
    void Process(TPixelPlane plane, const TQuantiserTable& quantisers, int blockSize, const TJob& job);

private:
    TKeptPlane unfiltered;
};
