/*
 * Builds the menu of what general plug-ins add: a settings row while they have pages, then the
 * rows that their messages have produced.
 */
#include "menus/WinampWindowMenu.h"

#include "commands/CommandOptions.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/windows/EmbedWindows.h"
#include "plugins/windows/PlugInPagesForm.h"

TMenuNode WinampWindowMenu(TPlayer& player)
{
    // Asked anew at each call, so pages that come or go later still count.
    const auto hasPages = [&player] { return player.PlugIns->Windows->HasPages(); };
    const auto rows = [&player] { return player.PlugIns->Messages->MenuRows(); };
    return Menu("WinampWindowMenu", "플러그인",
        {
            Item("WinampOptionMenu", "플러그인 설정...", {},
                [&player] { player.PlugIns->Windows->Preferences().Open(); })
                .VisibleIf(hasPages),
            Line().VisibleIf(hasPages),
            Listed(rows),
        })
        .VisibleIf([&options = player.Options<TCommandOptions>(), hasPages, rows] {
            // With the advanced menu on, pages or rows alone suffice.
            return options.AdvancedMenu && (hasPages() || !rows().empty());
        });
}
