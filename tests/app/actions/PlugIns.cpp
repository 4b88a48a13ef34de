#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/windows/EmbedWindows.h"
#include "plugins/windows/PlugInPagesForm.h"
#include "tests/app/actions/Actions.h"

namespace {

int pressed = 0; // buttons and rows of plug-ins

int Watch(void*, uint32_t message, uintptr_t, intptr_t, intptr_t*)
{
    pressed += message == VTL_COMMAND;
    return 0;
}

void AddsRow(TTrial&)
{
    VTLAddMenuRow(
        "Count", [](void*) { pressed++; }, nullptr);
}

void AddsPage(TTrial& t)
{
    static VTLPage page { nullptr, "Colours", [](VTLPage*, VTLWindow, int32_t, int32_t) { return VTLWindow(); },
        nullptr, nullptr };
    t.Player.PlugIns->Windows->Preferences().PostAddPage(&page);
    QCoreApplication::processEvents();
}

const TActions actions("PlugIns", [] {
    const TDemand isPressed = Rises([](TTrial&) { return pressed; });
    return TActions::TTable {
        { "WinampMediaLibCmd", Idle, isPressed, [](TTrial&) { VTLWatchMessages(Watch, nullptr); } },
        { "WinampWindowMenu/Count", Idle, isPressed, AddsRow },
        { "WinampOptionMenu", Idle, OpensWindow("WinampOptionForm"), AddsPage },
    };
});

} // namespace
