// What only the window manager can do to a window that is on the screen. What some of them need beside it stands in
// ManagerHabits.h.
#pragma once

#include <QList>
#include <QRect>

#include <optional>

class QScreen;
class QWidget;

void KeepAbove(QWidget& window, bool on);       // other windows
void BringToFront(QWidget& window);             // and give it the keyboard, also when another program had it
bool BringToWorkspace(QWidget& window);         // that is seen. False: it is there
bool IsOnOtherWorkspace(const QWidget& window); // some window managers call it minimised there
void ShowWindow(QWidget& window, bool takesKeyboard);
void ReleaseToolsOf(const QWidget& owner); // which is hidden, until it is brought to the front

// One in the tray, which the toolkit would bring back. KWin maximises whatever appears as large as the screen.
void PlaceHidden(QWidget& window, const QRect& place);

bool HasKeyboard(const QWidget& window); // by the server's word, which the toolkit may have missed

// Before it is shown: it stays beneath all ordinary windows, on every workspace, and no task bar lists it.
void MakePartOfDesktop(QWidget& window);
void RaiseInLayer(QWidget& window); // above the others of its kind; the keyboard stays where it is
void RaiseActiveWindow();           // whichever program's it is
bool IsAnotherProgramActive();      // by the window manager's word; without one none is

// With several monitors the toolkit counts panels as room. Those of Wayland say nothing about themselves.
QRect WorkAreaOf(const QScreen& monitor);

// As much of a monitor as is free for certain: a panel of another one may count here too.
QRect RoomBetweenPanels(const QScreen& monitor);

// Whenever it is about to be shown: it stays on the screen while other programs are in front, and no task bar lists it.
void StayBesideOwner(QWidget& window);

// The windows of other programs that are seen on this workspace and don't fill it, with their frames.
QList<QRect> WindowsOfOthers();

std::optional<QPoint> PlaceOnServer(const QWidget& window); // of its corner; nothing: there is no server

// The place of a window with its frame. The toolkit may have asked while the window manager was making that, and then
// takes it for a single pixel.
QRect FrameOf(const QWidget& window);

// While a window appears, the toolkit may take its place within the window manager's frame for that on the screen, and
// nobody tells it better.
void CorrectPlace(QWidget& window);

bool FillsHalfOfScreen(const QWidget& window); // as the window manager made it, while the toolkit calls it normal

// Goes on with a drag that began in the window. Without edges it moves. False: the manager doesn't do that.
bool LetManagerDrag(QWidget& window, Qt::Edges edges, QPoint globalPosition);

// Where all windows were put away together, and come back together if they are still there.
bool IsDesktopShown();

bool IsMouseButtonDown(); // also while the window manager holds the mouse
