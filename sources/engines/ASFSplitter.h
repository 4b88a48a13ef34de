#pragma once

#include "filterbase/BuiltInFilters.h"
#include "sources/engines/EngineSource.h"

// Windows Media, from a file, a server or a reader.
class TASFSplitter : public TEngineSource {
public:
    TASFSplitter()
        : TEngineSource(CLSID_ASFSplitter, { .Picture = "Video", .Sound = "Audio" })
    {
    }
    ~TASFSplitter() override { Halt(); }
};
