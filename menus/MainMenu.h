// The root of all rows.
#pragma once

#include "commands/MenuNode.h"

TMenuNode MainMenu(TPlayer& player, TMenuNode restoreRow);
