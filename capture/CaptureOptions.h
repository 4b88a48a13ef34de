// capture/CaptureOptions.h
// Where snapshots and recordings go. It holds for every set of options, and is stored beside them.
#pragma once

#include "core/Option.h"
#include "core/UserData.h"

struct TCaptureOptions : TOptionGroup {
    TOption<QString> CaptureFolder { *this, "CaptureFolder", GetUserDataFolder() + "Capture" }; // may be relative
    TOption<int> DirectCaptureFormat { *this, "DirectCaptureFormat", 1 };
};
