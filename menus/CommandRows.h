// Which row each command clicks, or pops up.
#pragma once

struct TPlayer;

void AddCommandRows(TPlayer& player);
