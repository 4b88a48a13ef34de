// Browsers record without stating a length, so the last block has to tell it.
#pragma once

#include "platform/graph/Roles.h"

// The latest time in the file's last cluster, in the file's own units. Nothing: none was found.
std::optional<int64_t> LastMatroskaTime(IAsyncReader& reader, int64_t most);
