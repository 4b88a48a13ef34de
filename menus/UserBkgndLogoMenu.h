#pragma once

#include "commands/MenuNode.h"

TMenuNode UserBkgndLogoMenu(TPlayer& player);
