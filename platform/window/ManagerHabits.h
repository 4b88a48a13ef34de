// What only GNOME, Cinnamon, MATE, KDE or openbox need. Elsewhere it does nothing.
#pragma once

#include <QRect>

#include <functional>

class QWidget;

// ---- GNOME ----

// It maximises whatever appears on most of the screen, unless that can't be maximised, and shows it solid. So this is
// called before the window is shown. Who wants it maximised before it is seen has to allow that first.
void KeepLooksAsItAppears(QWidget& window);
void AllowMaximising(QWidget& window);
void KeepOpacityAsItAppears(QWidget& window); // only that, for small ones

// For a maximised window, before the toolkit is told to: it would take both away and maximise again, in an order in
// which GNOME forgets the place from before.
void EndFullScreenFirst(QWidget& window);

void HideForGood(QWidget& window); // before it is destroyed

void KeepToolsAway(const QWidget& owner); // which has been hidden, until it comes to the front

QRect WithoutShellPanel(const QRect& monitor); // in the server's pixels; the panel is no window

// ---- Cinnamon and MATE ----

bool IsCinnamon(); // treats windows beside the main one in ways of its own, as MATE does some
bool IsMate();
void MinimiseToolsOf(const QWidget& owner); // which they only hide with it

// ---- KDE ----

// While the owner fills another monitor, it puts what became the owner's last below all that did before, and raises
// none.
void StayBelowDialogs(QWidget& tool);

// ---- openbox ----

// It gives the keys to whatever becomes full screen. When nobody asked for that, a person may be typing in another
// program, which keeps them then. Elsewhere this only does what it is given.
void LeaveKeysWhile(const QWidget& window, const std::function<void()>& fillsScreen);
