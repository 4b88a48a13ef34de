// Albums and the playlist's window in the main menu.
#pragma once

#include "commands/MenuNode.h"

TMenuNode AlbumOpenMenu(TPlayer& player);
TMenuNode PlayListMenu(TPlayer& player);

bool PlayNeighbourAlbum(TPlayer& player, int step); // and say which; false: there is none
