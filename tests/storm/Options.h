#pragma once

#include "core/settings/Option.h"
#include "tests/storm/Chance.h"

void ChangeAnOption(TOptionGroups& options, TChance& chance, const QStringList& media);

void ShakeSettings(TChance& chance, const QStringList& media); // that the next start finds
