// What the stage shows while music plays, and the steps of a slide show.
#pragma once

#include "commands/MenuNode.h"

TMenuNode VisualizationMenu(TPlayer& player);
TMenuNode::TRows BuildEffectMenu(TPlayer& player); // a sub-menu of presets for each effect
