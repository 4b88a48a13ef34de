/*
 * Gives the shared engine source a class identifier and pin names; opening and reading are
 * inherited from it.
 */
#pragma once

#include "filterbase/BuiltInFilters.h"
#include "sources/engines/EngineSource.h"

// QuickTime movies, with their sound.
class TQTMediaSource : public TEngineSource {
public:
    TQTMediaSource()
        : TEngineSource(CLSID_QTMediaSource, { .Picture = "QTPin", .Sound = "QTAudioPin" })
    {
    }
    ~TQTMediaSource() override { Halt(); }
};
