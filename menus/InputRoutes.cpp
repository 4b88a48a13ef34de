#include "menus/InputRoutes.h"

#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "core/Browser.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "forms/tools/PlayPositionForm.h"
#include "platform/window/Keyboard.h"
#include "skin/LevelKinds.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/MouseOptions.h"
#include "skin/window/SideWindow.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowMouse.h"

// ---- skins ----------------------------------------------------------------------------------------

static void PopupUserMenu(TPlayer& player)
{
    const TCommandSender& sender = player.Commands->Sender();
    TMenuNode menu = Menu(sender.Argument, {}, {});
    TSideWindow* side = TSideWindow::Around(sender.Control);
    for (const auto& [name, rows] : (side ? side->Layout() : player.Skin->Layout()).UserMenus) {
        if (name.compare(sender.Argument, Qt::CaseInsensitive) != 0)
            continue;
        for (const QString& rowName : rows) {
            const bool isOwn = side && rowName.startsWith(u'*');
            if (rowName == u"-")
                menu.Items.push_back(Line());
            else if (auto own = isOwn ? side->FindOwnRow(rowName) : std::nullopt)
                menu.Items.push_back(std::move(*own));
            else if (const TMenuTree::TRow row = player.Menus->Find(rowName.sliced(isOwn)))
                menu.Items.push_back(*row);
        }
    }
    player.Menus->PopupSubMenuAt(menu, sender.Control);
}

void AddSkinCommands(TPlayer& player)
{
    TDispatcher& commands = *player.Commands;
    TPlayback& playback = *player.Playback;
    commands.Add(u"URLOpenCmd", { [&] { OpenUrlInBrowser(commands.Sender().Argument.trimmed()); } });
    commands.Add(u"PopupUserMenu", { [&] { PopupUserMenu(player); } });

    // Their buttons are down for what no row shows.
    commands.Add(u"PlayPlayCmd", { .IsOn = [&] { return player.Now.IsRunning || player.Now.IsPaused; } });
    commands.Add(u"PlayStopCmd", { .IsOn = [&] { return !player.Now.IsRunning && !player.Now.IsPaused; } });
    commands.Add(u"PlayGotoCmd", { .IsOn = [&] { return OpenForm<TPlayPositionForm>(*player.Window) != nullptr; } });

    const auto level = [&](TLevelKind kind, const TOption<int>& option, std::function<void(int)> set) {
        commands.AddLevel(kind, { [&option] { return int(option); }, std::move(set) });
    };
    level(VolumeLevel, playback.Options.VolumeLevel, [&](int to) { playback.SetVolume(to); });
    level(BalanceLevel, playback.Options.AudioBalance, [&](int to) { playback.SetAudioBalance(to); });
    level(TempoLevel, playback.Options.AudioPitch, [&](int to) {
        if (to != playback.Options.AudioPitch) // a change of 0 would mean "back to normal"
            playback.ChangePlaybackRate(to - playback.Options.AudioPitch);
    });
}

// ---- keys -----------------------------------------------------------------------------------------

static bool TakeMediaKey(TPlayer& player, TShortCut keys)
{
    static constexpr struct {
        QStringView Key, Command;
        bool IsVolume;
    } mediaKeys[] = {
        { u"Mute", u"AudioMuteVolumeCmd", true },
        { u"Volume Down", u"AudioDecVolumeCmd", true },
        { u"Volume Up", u"AudioIncVolumeCmd", true },
        { u"Media Next", u"PlayNextFileCmd", false },
        { u"Media Previous", u"PlayPrevFileCmd", false },
        { u"Media Stop", u"PlayStopCmd", false },
        { u"Media Play", u"PlayPlayPauseCmd", false },
    };
    const TCommandOptions& options = player.Options<TCommandOptions>();
    const QString name = ShortCutToText(keys & KeyBits);
    for (const auto& row : mediaKeys) {
        if (row.Key == name && options.UseMultimediaKeyBoard && (!row.IsVolume || options.UseMultimediaKeyVolume)) {
            player.Commands->Run(row.Command);
            return true;
        }
    }
    return false;
}

static bool IsFree(TPlayer& player, TShortCut keys) // no row has it, whichever key map holds
{
    return !player.Menus->FindIf([&](const TMenuNode& row) { return player.Shortcuts->ShortCutOfRow(row) == keys; });
}

void AddSpecialKeys(TPlayer& player)
{
    player.Shortcuts->AddTaker([&player](TShortCut keys) {
        const TShortCut key = keys & KeyBits;
        const int onEscape = player.Options<TMouseOptions>().UserDefineMouseKey[TMouseOptions::EscapeKey];
        if (keys == EnterKey)
            player.Mouse->RunChosen(TMouseOptions::EnterKey, u"MaxCmd");
        else if (key == EscKey && onEscape <= 0 && player.Frame->IsFullScreen())
            player.Frame->LeaveFullScreen();
        else if (key == EscKey && onEscape <= 0 && player.Frame->Desktop().IsOn())
            player.Frame->Desktop().LeaveDesktopMode();
        else if (key == EscKey)
            player.Mouse->RunMouseAction(onEscape > 0 ? onEscape : TWindowMouse::MinimiseAndPause);
        else if (key == MenuKey || (keys == F10Key && IsFree(player, keys))) // many keyboards lack the first
            player.Commands->Run(u"MainMenu");
        else if (key == BrowserBackKey || key == BrowserForwardKey)
            player.Mouse->MouseClicked(key == BrowserBackKey ? Qt::BackButton : Qt::ForwardButton, false);
        else
            return TakeMediaKey(player, keys);
        return true;
    });
}

// ---- simulation -----------------------------------------------------------------------------------

TMenuNode RemoSimulMenu()
{
    constexpr int step = 12;
    const auto move = [](const char* name, const char* caption, QPoint by) {
        return Item(name, caption, {}, [by] { SimulateMove(by * step); });
    };
    const auto click = [](const char* name, const char* caption, Qt::MouseButton button, int count) {
        return Item(name, caption, {}, [button, count] { SimulateClicks(button, count); });
    };
    const auto key = [](const char* name, const char* caption, Qt::Key which) {
        return Item(name, caption, {}, [which] { SimulateKey(which); });
    };
    return Menu("RemoSimulMenu", "리모컨 입력",
        {
            move("SimulMouseLeftMenu", "마우스 왼쪽으로", { -1, 0 }),
            move("SimulMouseRightMenu", "마우스 오른쪽으로", { 1, 0 }),
            move("SimulMouseUpMenu", "마우스 위로", { 0, -1 }),
            move("SimulMouseDownMenu", "마우스 아래로", { 0, 1 }),
            click("SimulLeftClickMenu", "왼쪽 클릭", Qt::LeftButton, 1),
            click("SimulLeftDoubleMenu", "왼쪽 더블 클릭", Qt::LeftButton, 2),
            click("SimulMiddleClickMenu", "가운데 클릭", Qt::MiddleButton, 1),
            click("SimulMiddleDoubleMenu", "가운데 더블 클릭", Qt::MiddleButton, 2),
            click("SimulRightClickMenu", "오른쪽 클릭", Qt::RightButton, 1),
            click("SimulRightDoubleMenu", "오른쪽 더블 클릭", Qt::RightButton, 2),
            Line(),
            key("SimulEnterMenu", "Enter", Qt::Key_Return),
            key("SimulEscMenu", "Esc", Qt::Key_Escape),
            key("SimulKeyLeftMenu", "왼쪽 키", Qt::Key_Left),
            key("SimulKeyRightMenu", "오른쪽 키", Qt::Key_Right),
            key("SimulKeyUpMenu", "위쪽 키", Qt::Key_Up),
            key("SimulKeyDownMenu", "아래쪽 키", Qt::Key_Down),
            key("SimulTabMenu", "Tab", Qt::Key_Tab),
            key("SimulSpaceMenu", "Space", Qt::Key_Space),
        })
        .VisibleIf([] { return false; });
}
