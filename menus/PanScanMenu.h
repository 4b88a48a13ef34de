// The picture's size and place within the window, and its margins.
#pragma once

#include "commands/MenuNode.h"

TMenuNode PanScanMenu(TPlayer& player);
