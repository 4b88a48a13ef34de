// What the library of a visualisation plug-in says about itself.
#pragma once

#include "filterbase/CodecModule.h"

#include <vantorel/plugins.h>

#include <QString>

#include <vector>

// Null when it has none that the player understands; the list of problems then says why.
const winampVisHeader* VisualHeaderOf(const TCodecModule& library, const QString& fileName);

struct TVisualModule {
    QString Name;
    bool HasSettings = false;
    bool operator==(const TVisualModule&) const = default;
};
std::vector<TVisualModule> ModulesOf(const winampVisHeader& header);
