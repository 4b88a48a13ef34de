#pragma once

#include "filterbase/BuiltInFilters.h"
#include "sources/engines/EngineSource.h"

// Whatever a person has named for it.
class TMPlayerSplitter : public TEngineSource {
public:
    TMPlayerSplitter()
        : TEngineSource(CLSID_MPlayerSplitter, { .Picture = "Out 2", .Sound = "Out 1" })
    {
    }
    ~TMPlayerSplitter() override { Halt(); }
};
