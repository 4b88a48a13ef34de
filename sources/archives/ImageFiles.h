// The files inside a disc image.
#pragma once

#include "sources/archives/ISOStream.h"

#include <vector>

struct TImageFile {
    QString Path;                      // "/Holiday/beach.mp4"
    int64_t FirstSector = 0, Size = 0; // in bytes, 2,048 to a sector
};

// In the order of the folders; stored lists count on it. Folders are left out.
std::vector<TImageFile> FilesOfImage(IByteSource& image, const TSectorLayout& layout);

std::optional<TImageFile> FindFilmInImage(IByteSource& image, const TSectorLayout& layout); // the first one
