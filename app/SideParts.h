// app/SideParts.h
// The parts that the main window owns and never speaks to. Each names itself in `TPlayer` for as long as it lives, and
// makes its windows and workers when they are first needed. They start in this order, after all other parts.
#pragma once

#include "engine/Player.h"

// Albums.

#include "skin/window/VisualStage.h"

// Recording.

// The playlist.

#include "forms/information/Information.h"

// Subtitles.

// The control box.

#include "prefs/Preferences.h"

struct TSideParts {
    TPlayer& Player;

    // Albums.

    TVisualStage Visuals { Player };

    // Recording.

    // The playlist.

    TInformation Information { Player };

    // Subtitles.

    // The control box.

    TPreferences Preferences { Player };
};
