// What skins and keyboards ask for that is no row, and the rows by which a remote control works mouse and keys.
#pragma once

#include "commands/MenuNode.h"

void AddSkinCommands(TPlayer& player); // addresses, a skin's own menus, the sliders of playing
void AddSpecialKeys(TPlayer& player);  // Enter, Esc, the menu key, media keys
TMenuNode RemoSimulMenu();
