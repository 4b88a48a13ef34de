/*
 * Builds the menu for the input plug-in that plays: its settings, its about box and details of the
 * current file. The rows hold no plug-in of their own but look it up when their state is asked for
 * and again on the click.
 */
#include "menus/WinampCtrlMenu.h"

#include "engine/Player.h"
#include "plugins/PlugIns.h"
#include "plugins/input/InputPlugIns.h"

#include <QWidget>

// What the plug-in that plays has to say. Null entries leave their row grey.
TMenuNode WinampCtrlMenu(TPlayer& player)
{
    using TEntry = void (*In_Module::*)(VTLWindow);
    // Null when the player has no plug-ins, so callers test the result before they use it.
    const auto playing = [&player] { return player.PlugIns ? player.PlugIns->Input->Playing() : nullptr; };
    const auto opens = [playing](const char* name, const char* caption, TEntry entry) {
        return Item(name, caption, {}, [playing, entry] {
            // The plug-in may have ended since the row was last enabled.
            if (const auto plugIn = playing())
                plugIn->ShowWindow(entry, WinampMainWindow);
        }).EnabledIf([playing, entry] {
            const auto plugIn = playing();
            return plugIn && plugIn->Module->*entry;
        });
    };
    return Menu("WinampCtrlMenu", "입력 플러그인",
        {
            opens("N174", "설정...", &In_Module::Config),
            opens("N175", "플러그인 정보...", &In_Module::About),
            Item("N176", "파일 정보...", {},
                [&player, playing] {
                    if (const auto plugIn = playing())
                        plugIn->ShowInfoBox(player.Now.FileName, WinampMainWindow);
                })
                .EnabledIf([playing] {
                    const auto plugIn = playing();
                    // Modules may leave this function null, and then the row stays grey.
                    return plugIn && plugIn->Module->InfoBox;
                }),
        })
        .VisibleIf([playing] { return playing() != nullptr; });
}
