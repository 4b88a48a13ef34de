#pragma once

#include <QWidget>

class QDialog;

// Who owns a dialog that nobody's click has opened: the active window, or else the first that is shown. At the start
// none is active yet, and a dialog without an owner could end up behind the main window.
QWidget* FrontWindow();

// Where another window, or the menu that led here, has just opened or closed, the toolkit may miss that the dialog has
// the keys now, and would pass it none.
void OpenWithKeys(QDialog& dialog);

// Before a dialog opens that nobody asked for: the person may be typing in another program, which keeps the keys then,
// and stays in front. The dialog has them as soon as the person comes to the player.
void LeaveKeysToOthers(QDialog& dialog);

void GoBackTo(QWidget* window); // whose dialog closes; it will be in front in a moment

// What stands over `window` may take its keys, and gives them back as it closes. The window manager may hand them to
// another one, where they mean other things: GNOME's to the main window, XFCE's to the playlist.
void ReturnKeysTo(QWidget& window);

// The toolkit shows hints only in the window that has the keys, and in those that it owns.
void ShowHintsBesideOurs(QWidget& window); // also while another window of the player has them

// When another program's window closes, or a workspace is seen again, Cinnamon gives the keys to the uppermost window.
// When the owner is chosen in the panel, the overview or with Alt+Tab, it gives them to each of its tools in turn. The
// owner gets them back if it had them before, unless the mouse is in the tool. Elsewhere it does nothing.
void LeaveKeysToOwner(QWidget& tool);
