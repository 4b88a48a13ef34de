#pragma once

#include "core/settings/Option.h"

struct TAviSourceOptions : TOptionGroup {
    using TOptionGroup::TOptionGroup;
    TOption<bool> UseMultiThreadVTLAVI { *this, "UseMultiThreadVTLAVI", true }; // a thread finds the chunks ahead
};
