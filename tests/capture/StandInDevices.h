// Devices that stand in files, for as long as the program runs: a TV card with signal on 7 and 11, a camera, and a
// digital tuner. See tests/standins/make.sh.
#pragma once

#include "capture/television/DeviceChoice.h"
#include "platform/devices/Devices.h"
#include "tests/Media.h"

inline QString StandInDevices()
{
    static const QString folder = [] {
        const QString made = Folder() + "/devices";
        Shell("mkdir '" + made + "' && '" TEST_FILES "/../standins/make.sh' '" + made + "'");
        return made;
    }();
    qputenv("STANDIN_DEVICES", folder.toLocal8Bit());
    return folder;
}

// The digital tuner. The second row of its table brings two programmes, the third another, and the first nothing.
inline void ChooseTuner(TDeviceChoice& choice)
{
    for (const QString& table : TuningSpaces(TDigitalTuner::Atsc)) {
        if (table.endsWith("us-ATSC-center-frequencies-8VSB"))
            choice.TuningSpace.Set(table);
    }
    choice.DigitalChannel.Set(2);
}
