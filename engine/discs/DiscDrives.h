// engine/discs/DiscDrives.h
// The ways to a disc that nobody has named.
#pragma once

#include "engine/Player.h"

#include <QStringList>

#include <functional>

// For menus: the drives, whatever is in them, and the folders in which images of discs are mounted. It answers at once,
// with the drives of its last look. Tests put something else here.
extern std::function<QStringList()> DiscPlaces;

void OpenDisc(TPlayer& player, QChar letter); // as other systems name drives: D is the first
void OpenDvdDrive(TPlayer& player);           // the first drive that has one, or the place that a person has chosen
void OpenVideoCD(TPlayer& player);            // the first one that is found
