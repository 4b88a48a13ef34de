// The types of a DVD's streams, as a splitter has them.
#pragma once

#include "platform/disc/DvdContents.h"
#include "platform/graph/MediaType.h"

#include <vector>

std::vector<MediaType> TypesOf(const DvdPicture& picture);
std::vector<MediaType> TypesOf(const DvdSound& sound);
std::vector<MediaType> SubpictureTypes();
