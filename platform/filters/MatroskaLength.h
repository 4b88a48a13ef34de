// Browsers record without stating a length, so the last block has to tell it.
#pragma once

#include "platform/graph/Roles.h"

// The latest time in the file's last cluster, in the file's own units. Nothing: none was found.
std::optional<int64_t> LastMatroskaTime(IAsyncReader& reader, int64_t most);

// So long lasts a subtitle without an end. Some writers count it in, and what they state is no length of the film.
constexpr Time unendedSubtitle = Time(UINT32_MAX) * millisecond - second; // a delay may be taken off
