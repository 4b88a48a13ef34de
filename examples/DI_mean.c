/* Puts the mean of its neighbours in the place of every second row. */
#include <vantorel/plugins.h>

static int Fill(VTLFilterInfo* info)
{
    const size_t bytes = (size_t)info->lineBytes, pitch = (size_t)info->pitch;
    for (int y = 0; y < info->fieldHeight; y++) {
        const uint8_t* above = info->pictures[0]->data + (size_t)y * pitch;
        const uint8_t* below = y + 1 < info->fieldHeight ? above + pitch : above;
        uint8_t* to = info->destination + 2 * (size_t)y * (size_t)info->destinationPitch;
        info->copyMemory(to, above, bytes);
        to += info->destinationPitch;
        for (size_t i = 0; i < bytes; i++)
            to[i] = (uint8_t)((above[i] + below[i] + 1) / 2);
    }
    return 0;
}

static VTLDeinterlaceMethod method = {
    .size = sizeof method,
    .version = 1,
    .name = "Mean of the rows",
    .algorithm = Fill,
    .historyCount = 1,
};

VTLDeinterlaceMethod* GetDeinterlacePluginInfo(uint32_t cpuFeatures)
{
    (void)cpuFeatures;
    return &method;
}
