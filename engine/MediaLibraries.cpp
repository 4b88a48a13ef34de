#include "engine/MediaLibraries.h"

#include "platform/filters/Ffmpeg.h"
#include "platform/filters/MachineFilters.h"

void LoadMediaLibraries()
{
    static const unsigned version = (RegisterMachineFilters(), avformat_version());
    (void)version;
}
