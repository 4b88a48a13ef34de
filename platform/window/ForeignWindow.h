// A window that somebody else's code has made inside another one.
#pragma once

#include <QPoint>

// Shows it from there to the lower right corner of the one that it lies in.
void ShowForeignWindow(unsigned long window, QPoint from);
void DestroyForeignWindow(unsigned long window);
