#include "skin/window/WindowMouse.h"

#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "engine/OpenQueue.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "platform/window/SizeMove.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/MouseOptions.h"
#include "skin/window/WindowFrame.h"
#include "widgets/URLDragDrop.h"

#include <QWheelEvent>

namespace {

constexpr QStringView mouseActions[] = { u"", u"ScreenMaxSize", u"ScreenFullSize", u"ScreenWideSize",
    u"PlayPlayPauseCmd", u"PlaylistViewCmd", u"ControlBoxViewCmd", u"WinampMediaLibCmd", u"MinCmd", u"ScreenCycleRatio",
    u"ExitCmd", u"ScreenZoomSize", u"PlayForward1Cmd", u"PlayBackward1Cmd", u"PlayForward2Cmd", u"PlayBackward2Cmd",
    u"PlayForward3Cmd", u"PlayBackward3Cmd", u"PlayForward4Cmd", u"PlayBackward4Cmd", u"OpenFileCmd", u"OpenTVOutCmd" };
constexpr int lastFullScreenAction = 3, lastSwitchingAction = 7; // the first ones undo themselves

// Down and up.
constexpr QStringView wheelActions[][2] = {
    {},
    { u"AudioDecVolumeCmd", u"AudioIncVolumeCmd" },
    {}, // zoomAction
    { u"VideoDecBaseBrightCmd", u"VideoIncBaseBrightCmd" },
    { u"CaptionMoveDownCmd", u"CaptionMoveUpCmd" },
    { u"PlayBackward1Cmd", u"PlayForward1Cmd" },
    { u"PlayBackward2Cmd", u"PlayForward2Cmd" },
    { u"PlayBackward3Cmd", u"PlayForward3Cmd" },
    { u"PlayBackward4Cmd", u"PlayForward4Cmd" },
    { u"PlayPrevCapCmd", u"PlayNextCapCmd" },
    { u"PlaySlowerPitchCmd", u"PlayFasterPitchCmd" },
    { u"PlayNextFileCmd", u"PlayPrevFileCmd" },
    { u"ScreenCycleRatio", {} },
    {}, // windowSizeAction
    { u"CaptionSyncPrevCmd", u"CaptionSyncNextCmd" },
    { u"PlayBackFrameCmd", u"PlayFrameCmd" },
};
constexpr int zoomAction = 2, entryAction = 11, ratioAction = 12, windowSizeAction = 13;

// In the order of TScreenRatio.
constexpr const char* ratioRows[] = { "N428", "N466", "N54", "N43TV1", "N169WideTV1", "N18511", "N23511" };

// What a turn of the wheel does, by the keys that are held. The first row that fits applies.
struct TWheelRow {
    Qt::KeyboardModifiers Held;
    int Inverse, UserKey; // numbers in the options
    int Action;           // the usual one
};
constexpr TWheelRow wheelRows[] = {
    { Qt::AltModifier | Qt::ControlModifier, 5, 11, 10 },
    { Qt::AltModifier | Qt::ShiftModifier, 6, 12, 11 },
    { Qt::ShiftModifier | Qt::ControlModifier, 7, 13, 12 },
    { Qt::AltModifier, 2, 8, 4 },
    { Qt::ShiftModifier, 4, 10, 2 },
    { Qt::ControlModifier, 3, 9, 3 },
    { Qt::NoModifier, 1, 7, 1 },
};

} // namespace

TWindowMouse::TWindowMouse(TPlayer& player)
    : player(player)
    , options(player.Options<TMouseOptions>())
{
    player.Window->installEventFilter(this);
    player.Skin->MainPanel().installEventFilter(this);
    AcceptDrops();
}

// With Alt they only join the playlist.
void TWindowMouse::AcceptDrops()
{
    auto* target = new TURLDragDrop(*player.Window);
    target->TakesText = [this] { return bool(player.Options<TCommandOptions>().AdvancedDragDrop); };
    target->OnDrop = [this](const QStringList& names, Qt::KeyboardModifiers held) {
        if (held & Qt::AltModifier) {
            player.Queue->Add(names);
        } else {
            BringToFront(*player.Window); // it may go to a place beneath the file manager for what it opens
            player.Queue->Open({ names });
        }
    };
}

bool TWindowMouse::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::Wheel:
        Turn(*static_cast<QWheelEvent*>(event));
        event->accept();
        return true;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
        return watched != player.Window && TakeOnStage(*static_cast<QMouseEvent*>(event));
    default:
        return false;
    }
}

bool TWindowMouse::TakeOnStage(const QMouseEvent& mouse)
{
    const bool isPress = mouse.type() == QEvent::MouseButtonPress;
    const QPoint inWindow = player.Window->mapFromGlobal(mouse.globalPosition().toPoint());
    if (isPress && player.Frame->IsNormal() && player.Skin->Layout().Mover.EdgesAt(inWindow))
        return false;
    if (std::ranges::any_of(FirstSay, [&](const auto& takes) { return takes(mouse); }))
        return isPress || mouse.type() == QEvent::MouseButtonDblClick;

    const int chosen = options.UserDefineMouseKey[TMouseOptions::LeftButton];
    const int chosenTwice = options.UserDefineMouseKey[TMouseOptions::DoubleClick];
    // The second press is a click too: what the first one switched is switched back before the double click's action.
    const bool isSecond = mouse.type() == QEvent::MouseButtonDblClick && chosen <= lastSwitchingAction
        && chosenTwice > 0 && chosenTwice != chosen;
    if ((!isPress && !isSecond) || mouse.button() != Qt::LeftButton || chosen <= 0)
        return false;
    player.Skin->HidePopups();
    RunMouseAction(chosen);
    return isPress;
}

void TWindowMouse::MouseClicked(Qt::MouseButton button, bool isDouble)
{
    if (button == Qt::RightButton && !isDouble)
        player.Commands->Run(u"MainMenu");
    else if (button == Qt::MiddleButton)
        RunChosen(TMouseOptions::MiddleButton, u"MaxCmd");
    else if (button == Qt::BackButton)
        RunChosen(TMouseOptions::BackButton, u"PlayBackward1Cmd");
    else if (button == Qt::ForwardButton)
        RunChosen(TMouseOptions::ForwardButton, u"PlayForward1Cmd");
    else if (button == Qt::LeftButton && isDouble)
        RunChosen(TMouseOptions::DoubleClick, player.Now.FileName.isEmpty() ? u"OpenRecentCmd" : u"PlayPlayPauseCmd");
}

void TWindowMouse::RunChosen(int slot, QStringView usual)
{
    if (const int chosen = options.UserDefineMouseKey[slot]; chosen > 0)
        RunMouseAction(chosen);
    else
        player.Commands->Run(usual);
}

void TWindowMouse::RunMouseAction(int code)
{
    if (code <= 0 || code >= int(std::size(mouseActions)) || (code == MinimiseAndPause && player.Window->isMinimized()))
        return;
    if (code <= lastFullScreenAction && player.Frame->IsFullScreen())
        player.Frame->LeaveFullScreen();
    else
        player.Commands->Run(mouseActions[code]);
    if (code == MinimiseAndPause) {
        player.Playback->PausePlayback();
        HidesNext = player.Opening->IsUnderWay() || player.Opening->IsRetrying();
    }
}

void TWindowMouse::Turn(const QWheelEvent& wheel)
{
    const auto row = std::ranges::find_if(
        wheelRows, [&](const TWheelRow& each) { return (wheel.modifiers() & each.Held) == each.Held; });
    constexpr int wholeStep = 120;
    // With Alt the toolkit turns the wheel sideways. Without, that is a hand on a touchpad that means nothing by it.
    const QPoint turn = wheel.angleDelta();
    wheelTurned += turn.y() || !(wheel.modifiers() & Qt::AltModifier) ? turn.y() : turn.x();
    for (; std::abs(wheelTurned) >= wholeStep; wheelTurned -= wheelTurned > 0 ? wholeStep : -wholeStep) {
        const bool isDown = (wheelTurned < 0) != options.InverseWheel[row->Inverse];
        const int chosen = options.UserDefineMouseKey[row->UserKey];
        RunWheelAction(chosen > 0 ? chosen : row->Action, isDown);
    }
}

void TWindowMouse::RunWheelAction(int code, bool isDown)
{
    if (code <= 0 || code >= int(std::size(wheelActions)) || (code == entryAction && player.Now.IsOpening))
        return;
    if (code == zoomAction || code == windowSizeAction) {
        player.Frame->StepWindowSize(isDown, code == windowSizeAction);
    } else if (code == ratioAction && !isDown) {
        const int mode = player.Layout->Options.PersistScreen;
        player.Menus->Click(ratioRows[mode == NoRatio ? Ratio235 : mode - 1]);
    } else {
        player.Commands->Run(wheelActions[code][isDown ? 0 : 1]);
    }
}
