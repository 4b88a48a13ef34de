// Moves the sound against the picture.
#pragma once

#include "commands/MenuNode.h"

TMenuNode SoundSyncMenu(TPlayer& player);
