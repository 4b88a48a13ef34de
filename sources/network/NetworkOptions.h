#pragma once

#include "core/settings/Unlisted.h"

struct TNetworkOptions : TOptionGroup {
    // What servers of the block protocol are told, unless the address has a login of its own.
    TRemembered<QString> BlockServerUser { *this, "BlockServerUser", "guest" };
    TRemembered<QString> BlockServerPassword { *this, "BlockServerPassword", "83061" };
};
