/* Inverts the picture, as far as a slider says. */
#include <vantorel/plugins.h>

static intptr_t strength = 100; /* percent */

static VTLFilterSetting settings[] = { {
    .displayName = "Strength",
    .type = 4,
    .value = &strength,
    .defaultValue = 100,
    .minimum = 0,
    .maximum = 100,
    .step = 1,
    .iniSection = "Invert",
    .iniEntry = "Strength",
} };

static int Invert(VTLFilterInfo* info)
{
    const int share = (int)strength;
    for (int y = 0; y < info->height; y++) {
        uint8_t* row = info->pictures[0]->data + (size_t)y * (size_t)info->pitch;
        for (int i = 0; i < info->lineBytes; i++)
            row[i] = (uint8_t)((row[i] * (100 - share) + (255 - row[i]) * share + 50) / 100);
    }
    return 0;
}

static VTLFilterMethod method = {
    .size = sizeof method,
    .version = 3,
    .shortName = "Invert",
    .name = "Invert colours",
    .algorithm = Invert,
    .settingCount = 1,
    .settings = settings,
    .historyCount = 1,
};

void* GetFilterPluginInfo(uint32_t cpuFeatures)
{
    (void)cpuFeatures;
    return &method;
}
