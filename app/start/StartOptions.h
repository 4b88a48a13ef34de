// How the program starts. The start itself reads them from the store, before there are options.
#pragma once

#include "core/settings/Option.h"

struct TStartOptions : TOptionGroup {
    using TOptionGroup::TOptionGroup;

    TOption<bool> SingleInstance { *this, "SingleInstance", true };
    TOption<int> PlayPriorityClass { *this, "PlayPriorityClass", 3 };
};

// They hold for every set of options, and are stored beside them.
struct TSharedStartOptions : TOptionGroup {
    using TOptionGroup::TOptionGroup;
    static constexpr auto Home = &TSettingsStore::OpenIdentity;

    TOption<bool> StartBasicConfig { *this, "StartBasicConfig", false };
    TOption<bool> IsEnqueueToList { *this, "IsEnqueueToList", false };
};
