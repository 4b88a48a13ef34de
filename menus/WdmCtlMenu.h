#pragma once

#include "commands/MenuNode.h"

TMenuNode WDMCtlMenu(TPlayer& player);
std::vector<TMenuNode> WdmOpenRows(TPlayer& player); // of the menu that opens items
