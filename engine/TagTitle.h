// engine/TagTitle.h
#pragma once

#include <QString>

struct TMediaTags;

// "Artist - Title(Album)", as far as the tags say it.
QString FormatTagTitle(const TMediaTags& tags);
