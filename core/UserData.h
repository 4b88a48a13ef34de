// Where a person finds what the player keeps for them: their backgrounds, playlists and recordings.
#pragma once

#include <QString>

// "Vantorel/" among the user's documents; the program's own folder when it is portable. It needn't exist yet.
QString GetUserDataFolder();
