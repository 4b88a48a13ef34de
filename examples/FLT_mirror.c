/* Turns the picture upside down. It has the older of the two layouts. */
#include <vantorel/plugins.h>

static int Mirror(VTLFilterInfo* info)
{
    uint8_t* top = info->pictures[0]->data;
    uint8_t* bottom = top + (size_t)(info->height - 1) * (size_t)info->pitch;
    for (; top < bottom; top += info->pitch, bottom -= info->pitch) {
        for (int i = 0; i < info->lineBytes; i++) {
            const uint8_t kept = top[i];
            top[i] = bottom[i];
            bottom[i] = kept;
        }
    }
    return 0;
}

static VTLFilterMethodOld method = { .size = sizeof method, .version = 2, .name = "Upside down", .algorithm = Mirror };

void* GetFilterPluginInfo(uint32_t cpuFeatures)
{
    (void)cpuFeatures;
    return &method;
}
