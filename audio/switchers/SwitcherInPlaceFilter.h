// The switcher that hands on the chosen input's own samples.
#pragma once

#include "audio/switchers/SoundSwitcher.h"
#include "filterbase/BuiltInFilters.h"

class TSwitcherInPlaceFilter : public TSoundSwitcher {
public:
    TSwitcherInPlaceFilter()
        : TSoundSwitcher("Audio In %1", "Output")
    {
    }
    Guid ClassId() const override { return CLSID_SwitcherInPlaceFilter; }

private:
    SampleRef Transform(SampleRef sample) override { return sample; }
};
