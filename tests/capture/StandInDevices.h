// Devices that stand in files, for as long as the program runs: a TV card with signal on 7 and 11, a camera, and a
// digital tuner. See tests/standins/make.sh.
#pragma once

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
