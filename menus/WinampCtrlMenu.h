#pragma once

#include "commands/MenuNode.h"

TMenuNode WinampCtrlMenu(TPlayer& player); // there while an input plug-in plays
