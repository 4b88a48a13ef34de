#pragma once

#include "filterbase/BuiltInFilters.h"
#include "sources/engines/EngineSource.h"

// Pictures that the slide show leaves: those that move.
class TImageSource : public TEngineSource {
public:
    TImageSource()
        : TEngineSource(CLSID_ImageSource, { .Picture = "Video", .Sound = "Audio" })
    {
    }
    ~TImageSource() override { Halt(); }
};
