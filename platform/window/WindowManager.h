// platform/window/WindowManager.h
// What only the window manager can do to a window that is on the screen.
#pragma once

class QWidget;

void KeepAbove(QWidget& window, bool on); // other windows
void BringToFront(QWidget& window);       // and give it the keyboard, also when another program had it
