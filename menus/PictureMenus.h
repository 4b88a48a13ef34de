// The menus of what is done to the picture, and of how it is shown.
#pragma once

#include "commands/MenuNode.h"

TMenuNode VideoControlMenu(TPlayer& player);
TMenuNode AdvVideoMenu(TPlayer& player);

// Parts of them. The two colour menus also join the skin's colour sliders.
TMenuNode AdvVideoHWMenu(TPlayer& player); // the screen's colours
TMenuNode AdvVideoSWMenu(TPlayer& player); // the transform's
