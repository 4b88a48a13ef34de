// What the processor can do, for reports. No code is chosen by it: the compiler sees to that.
#pragma once

#include <QString>

struct TCpuFeatures {
    bool CPUHasMMX = false, CPUHasMMX2 = false, CPUHasSSE = false, CPUHasSSE2 = false, CPUHasSSE3 = false;
    bool CPUHas3DNow = false, CPUHas3DNowExt = false, CPUHas64Bits = false;

    QString Text() const; // "MMX SSE SSE2 "
};

TCpuFeatures DetectCPUFeatures(); // none on another kind of processor
