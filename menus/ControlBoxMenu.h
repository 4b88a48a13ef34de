// The control box in the main menu, and the commands of its window.
#pragma once

#include "commands/MenuNode.h"

TMenuNode ControlBoxMenu(TPlayer& player);
TMenuNode ControlBoxAlphaMenu(TPlayer& player);
