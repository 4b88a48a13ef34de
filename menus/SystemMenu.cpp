#include "menus/SystemMenu.h"

#include "commands/Dispatcher.h"
#include "forms/playlist/PlayListSide.h"
#include "skin/window/WindowFrame.h"

#include <QWidget>

TMenuNode SystemMenu(TPlayer& player)
{
    TWindowFrame& frame = *player.Frame;
    const auto button = [&frame](int kind) { return [&frame, kind] { frame.ExecuteWindowButton(kind); }; };
    const auto isNormal = [&frame] { return frame.IsNormal(); };

    player.Commands->AddRow(u"MinCmd", "MenuItem4");
    player.Commands->AddRow(u"ScreenRestoreSize", "MenuItem1");
    player.Commands->Add(u"MaxCmd", { button(TWindowFrame::FullScreenButton), [&] { return frame.IsFullScreen(); } });
    player.Commands->Add(u"MainWindowVisible",
        { [&] { player.Window->isVisible() ? player.Window->hide() : frame.ActivateByClick(); }, {},
            [&] { return !player.PlayListSide->IsDocked(); } });

    return Menu("SystemMenu", "창",
        {
            Item("MenuItem1", "복원", {}, [&] { frame.LeaveFullScreen(); }).EnabledIf([&] {
                return !frame.IsNormal();
            }),
            Item("MenuItem2", "이동", {}, [&] { frame.BeginSizeMove(false); }).EnabledIf(isNormal),
            Item("MenuItem3", "크기 조절", {}, [&] { frame.BeginSizeMove(true); }).EnabledIf(isNormal),
            Item("MenuItem4", "최소화", {}, button(TWindowFrame::MinimiseButton)),
            Item("N8", "최대화", {}, [&] { frame.EnterFullScreen(); }).EnabledIf(isNormal),
            Line("N9"),
            Item("N10", "닫기", "Alt+F4", button(TWindowFrame::CloseButton)),
        })
        .VisibleIf([] { return false; });
}
