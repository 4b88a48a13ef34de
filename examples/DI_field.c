/* Shows every second row twice. The player does the doubling. */
#include <vantorel/plugins.h>

static int Copy(VTLFilterInfo* info)
{
    for (int y = 0; y < info->fieldHeight; y++) {
        const size_t row = (size_t)y * (size_t)info->pitch;
        info->copyMemory(info->destination + row, info->pictures[0]->data + row, (size_t)info->lineBytes);
    }
    return 0;
}

static VTLDeinterlaceMethod method = {
    .size = sizeof method,
    .version = 1,
    .name = "One field",
    .isHalfHeight = 1,
    .algorithm = Copy,
    .historyCount = 1,
};

VTLDeinterlaceMethod* GetDeinterlacePluginInfo(uint32_t cpuFeatures)
{
    (void)cpuFeatures;
    return &method;
}
