#pragma once

#include <cstdint>

// From now on neither this process nor one that it starts can write outside `folder`, reach another machine, or end a
// program that stands outside. The kernel sees to it. `port` of this machine stays open. False: it can't do that.
bool StayInside(const char* folder, uint16_t port);
