// Learns which filters a module holds, without registering them anywhere: the module is handed an empty table.
#pragma once

#include "engine/builder/UserFilters.h"

class TFakeFilterMapper2 {
public:
    // Several calls add up. A failure keeps what was registered before it.
    Result CaptureDllRegistration(const QString& path);

    std::vector<TFakeFilter> Filters; // in the order of their registration
};

TFakeFilter FakeFilterOf(const RegisteredFilter& filter); // with the merit that it has
