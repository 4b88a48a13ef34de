// The sound's menu: tracks, devices and volume, and below them the effects.
#pragma once

#include "commands/MenuNode.h"

TMenuNode AudioControlMenu(TPlayer& player);
