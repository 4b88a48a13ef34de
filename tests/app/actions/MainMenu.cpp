#include "tests/app/actions/Actions.h"

static const TActions actions("MainMenu", [] {
    return TActions::TTable {
        { "N233", Idle, OpensWindow("OpenDialog") },
        { "N23", Film, Becomes([](TTrial& t) { return !t.Window.isVisible() && !t.Player.Playback->Graph(); }) },
    };
});
