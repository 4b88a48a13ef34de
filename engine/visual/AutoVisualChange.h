// Goes on to another effect or preset from time to time, as "VisUseMode" and its neighbours say.
#pragma once

#include "platform/graph/Time.h"

#include <optional>

class TSettingsStore;
class TVisualizerManager;

class TAutoVisualChange {
public:
    void Check(TVisualizerManager& effects, TSettingsStore& settings); // with each heartbeat that they are shown

    int AutoVisIndex = 0; // in "AutoVisList"

private:
    void ChangeAmongListed(TVisualizerManager& effects, TSettingsStore& settings);

    std::optional<Time> changed; // the last time
    int randomSeconds = 0;       // until the next
};
