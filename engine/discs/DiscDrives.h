// The ways to a disc that nobody has named.
#pragma once

#include "engine/Player.h"

#include <QStringList>

#include <functional>

// For menus: the drives, whatever is in them, and the folders in which images of discs are mounted. It answers at once,
// with the drives of its last look. Tests put something else here.
extern std::function<QStringList()> DiscPlaces;

void OpenDisc(TPlayer& player, QChar letter); // as other systems name drives: D is the first

// The first that is found; a DVD also where a person has chosen a place for it. `how`: from where, and with which
// subtitles.
void OpenDvdDrive(TPlayer& player, TListRequest how = {});
void OpenVideoCD(TPlayer& player, TListRequest how = {});
