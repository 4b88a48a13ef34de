// The window's size and place, and the picture's ratio.
#pragma once

#include "commands/MenuNode.h"

TMenuNode ScreenControlMenu(TPlayer& player);

// The sizes once more, for the top level of the short menu.
TMenuNode::TRows QuickSizeRows(TPlayer& player);
