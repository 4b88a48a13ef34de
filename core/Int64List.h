// Times of key frames, starts of joined files.
#pragma once

#include <cstdint>
#include <vector>

using TInt64List = std::vector<int64_t>;
