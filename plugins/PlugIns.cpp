#include "plugins/PlugIns.h"

#include "engine/Player.h"

TPlugIns::TPlugIns(TPlayer& player) { player.PlugIns = this; }

TPlugIns::~TPlugIns() = default;
