// What a window's title bar offers, for a window that has none. It is no part of the main menu's rows that are seen.
#pragma once

#include "commands/MenuNode.h"

TMenuNode SystemMenu(TPlayer& player);
