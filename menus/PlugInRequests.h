// What plug-ins ask that a person answers in a window, and what they hear of the player's own commands.
#pragma once

struct TPlayer;

void AddPlugInRequests(TPlayer& player);
