// Files that the player can't read, or reach, but a general plug-in can. It hands over their bytes, or a filter that
// has them open.
#pragma once

#include "engine/builder/PlugInSources.h"
#include "plugins/input/GeneralPlugIns.h"

// Asks one plug-in after the other for the file. For jobs.
TServedFile ServeFileFrom(const std::vector<TGeneralPlugIn>& plugIns, const QString& fileName, FilterGraph& graph);
