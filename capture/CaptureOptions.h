// capture/CaptureOptions.h
// Where snapshots and recordings go. It holds for every set of options, and is stored beside them.
#pragma once

#include "core/UserData.h"
#include "core/settings/Option.h"

struct TCaptureOptions : TOptionGroup {
    static constexpr auto Home = &TTntRegistry::OpenIdentity;

    TOption<QString> CaptureFolder { *this, "CaptureFolder", GetUserDataFolder() + "Capture" }; // may be relative
    TOption<int> DirectCaptureFormat { *this, "DirectCaptureFormat", 1 };
};
