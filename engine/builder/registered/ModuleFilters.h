// Learns which filters a module holds, without registering them anywhere: the module is handed an empty table.
#pragma once

#include "engine/builder/UserFilters.h"

class TModuleFilters {
public:
    // Several calls add up. A failure keeps what was registered before it.
    Result CaptureDllRegistration(const QString& path);

    std::vector<TUserFilter> Filters; // in the order of their registration
};

TUserFilter UserFilterOf(const RegisteredFilter& filter); // with the merit that it has
