#pragma once

#include <QString>

// `family` if the machine has it; else the one that the language file names, or the player's own.
QString AvailableFamily(const QString& family);
