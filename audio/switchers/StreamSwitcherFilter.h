// The switcher that copies: what follows it gets buffers of its own, and every sample has its times.
#pragma once

#include "audio/switchers/SoundSwitcher.h"
#include "filterbase/BuiltInFilters.h"

class TStreamSwitcherFilter : public TSoundSwitcher {
public:
    TStreamSwitcherFilter();
    Guid ClassId() const override { return CLSID_StreamSwitcherFilter; }

private:
    bool CheckMediaType(const MediaType& type) const override;
    SampleRef Transform(SampleRef sample) override;
    void Restart() override { nextStart = 0; }

    Time nextStart = 0; // streaming thread
};
