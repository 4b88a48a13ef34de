#include "commands/GlobalHotkeys.h"
#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "commands/ShortCut.h"
#include "tests/FreshMachine.h"
#include "tests/Media.h"

#include "tests/XServer.h"

#include <QGuiApplication>

using GlobalHotkeys = FreshMachine;

TEST_F(GlobalHotkeys, WorkWithAnyLockAndLayoutUntilTheyAreSwitchedOff)
{
    XServer screen;
    Shell("setxkbmap ru");
    TPlayer player;
    TMenuTree menus(player);
    player.Settings = &Settings;
    player.Menus = &menus;
    int clicks = 0;
    menus.MakeRoot = [&] { return Menu("MainMenu", {}, { Item("Mute", "Mute", {}, [&] { clicks++; }) }); };
    const TSettingsKey list = Settings.OpenArea().Open("GlobalHotkeyList");
    list.WriteInteger("Gone", TextToShortCut(u"F5"));
    list.WriteInteger("Mute", TextToShortCut(u"Ctrl+Alt+M"));
    player.Options<TCommandOptions>().UseGlobalHotkey.Set(true);
    auto earlierWindow = std::make_unique<TGlobalHotkeys>(player);
    earlierWindow->RegisterGlobalHotkeys();
    TGlobalHotkeys hotkeys(player);
    hotkeys.RegisterGlobalHotkeys();
    earlierWindow.reset();
    emit qGuiApp->applicationStateChanged(Qt::ApplicationActive);

    const QString press = "37+64+58"; // the codes of Ctrl, Alt and the key that is M on a US keyboard
    Shell("xdotool key F5 58 " + press + " Num_Lock " + press);
    EXPECT_TRUE(Until([&] { return clicks == 2; })) << clicks;

    player.Options<TCommandOptions>().UseGlobalHotkey.Set(false);
    player.Listeners.Tell(&TPlayerListener::SettingsReplaced);
    Shell("xdotool key F5 " + press);
    EXPECT_TRUE(Until([&] { return screen.Input().contains("+F5"); }));
    EXPECT_FALSE(Until([&] { return clicks > 2; }, 100));
}
