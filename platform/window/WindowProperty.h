// What the server keeps about a window under a name: states, sizes, other windows.
#pragma once

#include <vector>

struct _XDisplay;

// Empty when the window has no such numbers, or has gone.
std::vector<unsigned long> WindowProperty(_XDisplay* server, unsigned long window, const char* name);
