// Tells plug-ins that watch the player's messages of each item that has opened.
#pragma once

struct TPlayer;

void SendItemNotices(TPlayer& player);
