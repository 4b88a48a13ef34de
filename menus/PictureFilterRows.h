// The rows of the picture menus that switch filters and open the shader tools.
#pragma once

#include "commands/MenuNode.h"

TMenuNode::TRows SimpleFilterRows(TPlayer& player);
TMenuNode::TRows AdvancedFilterRows(TPlayer& player);
TMenuNode::TRows ShaderToolRows(TPlayer& player);

// The menu with these rows before the one of that name.
TMenuNode WithRows(TMenuNode menu, QStringView before, TMenuNode::TRows rows);
