#include "audio/dsp/CpuFeatures.h"

#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>

TCpuFeatures DetectCPUFeatures()
{
    unsigned unused = 0, ecx = 0, edx = 0, extended = 0; // a leaf that isn't there leaves them
    __get_cpuid(1, &unused, &unused, &ecx, &edx);
    __get_cpuid(0x80000001, &unused, &unused, &unused, &extended);
    const auto has = [](unsigned bits, int number) { return (bits >> number & 1) != 0; };
    return { has(edx, 23), has(edx, 22) || has(extended, 22), has(edx, 25), has(edx, 26), has(ecx, 0),
        has(extended, 31), has(extended, 30), has(extended, 29) };
}
#else
TCpuFeatures DetectCPUFeatures() { return {}; }
#endif

QString TCpuFeatures::Text() const
{
    const std::pair<bool, const char*> words[] = { { CPUHasMMX, "MMX " }, { CPUHasMMX2, "MMX2 " },
        { CPUHasSSE, "SSE " }, { CPUHasSSE2, "SSE2 " }, { CPUHasSSE3, "SSE3 " }, { CPUHas3DNow, "3DNOW " },
        { CPUHas3DNowExt, "3DNOWEXT " }, { CPUHas64Bits, "64Bits " } };
    QString text;
    for (const auto& [isThere, word] : words)
        text += isThere ? word : "";
    return text;
}
