#pragma once

class QWidget;

// While a window grows, the part that isn't drawn yet is black. Else it shows the window manager's colour, often white.
// To be said again when the widget gets another window (QEvent::WinIdChange).
void GiveBlackGround(QWidget& window);
