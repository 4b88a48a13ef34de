#include "skin/layout/SkinLayout.h"
#include "tests/app/actions/Actions.h"

static const TActions actions("MainMenu", [] {
    const auto showsTwoRows = [](TTrial& t) { return t.Shown("Mine") && t.Shown("Mine")->actions().size() == 2; };
    return TActions::TTable {
        { "RestoreMenu", Idle, Becomes([](TTrial& t) { return t.Window.isVisible(); }),
            [](TTrial& t) { t.Window.hide(); } },
        { "N233", Idle, OpensWindow("OpenDialog") },
        { "N23", Film, Becomes([](TTrial& t) { return !t.Window.isVisible() && !t.Player.Playback->Graph(); }) },
        { "URLOpenCmd=https://skins.test/a", Idle, CallsOutside("https://skins.test/a") },
        { "PopupUserMenu=Mine", Idle, Becomes(showsTwoRows),
            [](TTrial& t) {
                t.Player.Skin->Layout().UserMenus["Mine"] = { "n233", "NoSuchRow", "N23" };
            } },
    };
});
