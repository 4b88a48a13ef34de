// What input plug-ins draw on.
#pragma once

#include <vantorel/plugins.h>

IVideoOutput* WinampVideoOutput(); // lives for ever; its functions may be called on any thread
