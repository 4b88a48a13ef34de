// widgets/FrontWindow.h
#pragma once

#include <QWidget>

// Who owns a dialog that nobody's click has opened: the active window, or else the first that is shown. At the start
// none is active yet, and a dialog without an owner could end up behind the main window.
QWidget* FrontWindow();
