/*
 * Makes the menu rows for the control box and registers the commands that its window sends. The
 * commands reach the window through `TControlBoxSide`, which may have no form at the moment.
 * Building the menu row is what registers the commands, so `ControlBoxMenu` has to run before they
 * can work.
 */
#include "menus/ControlBoxMenu.h"

#include "commands/Dispatcher.h"
#include "forms/controlbox/ControlBoxForm.h"
#include "forms/controlbox/ControlBoxOptions.h"
#include "forms/controlbox/ControlBoxSide.h"

TMenuNode ControlBoxMenu(TPlayer& player)
{
    TDispatcher& commands = *player.Commands;
    TControlBoxSide& side = *player.ControlBox;
    const auto add = [&](QStringView name, std::function<void(TControlBoxForm&)> work) {
        // The form is looked up when the command comes, not when it is registered. Without a form
        // the command does nothing.
        commands.Add(name, { [&side, work] { side.Form() ? work(*side.Form()) : void(); } });
    };
    add(u"ControlBoxMenuButtonCmd", [&](TControlBoxForm& form) { form.PopupSystemMenu(commands.Sender().Control); });
    add(u"ControlBoxCloseButtonCmd", [&](TControlBoxForm&) { side.SetShown(false); });
    // The skin to load arrives as the argument of the command's sender, so it must be read while
    // the command runs.
    add(u"ControlBoxSkinChangeCmd", [&](TControlBoxForm& form) { form.LoadSkin(commands.Sender().Argument); });

    return Item("ControlBoxMenu", "컨트롤 박스...", "Alt+G", [&side] { side.SetShown(!side.IsShown()); })
        .OncePerPress()
        .CheckedIf([&side] { return side.IsShown(); });
}

// The levels write into the stored option, but can be chosen only while the form exists.
TMenuNode ControlBoxAlphaMenu(TPlayer& player)
{
    return AlphaLevels("N425", "컨트롤 박스", "_Alpha3Menu_", player.Options<TControlBoxOptions>().CBAlphaValue)
        .EnabledIf([&player] { return player.ControlBox->Form() != nullptr; });
}
