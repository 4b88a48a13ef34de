// menus/DvdCtlMenu.h
#pragma once

#include "commands/MenuNode.h"

TMenuNode DVDCtlMenu(TPlayer& player);
std::vector<TMenuNode> DvdOpenRows(TPlayer& player); // of the menu that opens items
