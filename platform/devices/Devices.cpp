#include "platform/devices/Devices.h"

const std::vector<QString>& AnalogStandardNames()
{
    static const std::vector<QString> names { "NTSC_M", "NTSC_M_J", "NTSC_433", "Unknown", "PAL_B", "PAL_D", "PAL_H",
        "PAL_I", "PAL_M", "PAL_N", "PAL_60", "SECAM_B", "SECAM_D", "SECAM_G", "SECAM_H", "SECAM_K", "SECAM_K1",
        "SECAM_L", "SECAM_L1" };
    return names;
}
