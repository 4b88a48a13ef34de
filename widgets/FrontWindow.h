#pragma once

#include <QWidget>

// Who owns a dialog that nobody's click has opened: the active window, or else the first that is shown. At the start
// none is active yet, and a dialog without an owner could end up behind the main window.
QWidget* FrontWindow();

void GoBackTo(QWidget* window); // whose dialog closes; it will be in front in a moment

// What stands over `window` may take its keys, and gives them back as it closes. The window manager would hand them to
// the main window, where they mean other things.
void ReturnKeysTo(QWidget& window);
