#pragma once

#include "sources/archives/ISOStream.h"

struct TImageFilm {
    int64_t FirstSector, Size; // in bytes, 2,048 to a sector
};
std::optional<TImageFilm> FindFilmInImage(IByteSource& image, const TSectorLayout& layout); // the first one
