#pragma once

#include "commands/MenuNode.h"

TMenuNode WinampWindowMenu(TPlayer& player); // what general plug-ins have added, there while there is something
