// sources/archives/ImageFilm.h
#pragma once

#include <QString>

#include <cstdint>
#include <optional>

struct TImageFilm {
    int64_t FirstSector, Size; // in bytes, 2,048 to a sector
};
std::optional<TImageFilm> FindFilmInImage(const QString& image); // the first one in a disc image
