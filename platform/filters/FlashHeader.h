#pragma once

#include "platform/graph/Roles.h"

// How long a Flash movie is by its header, which libavformat passes over. 0: it doesn't say.
Time FlashMovieLength(IAsyncReader& reader);
