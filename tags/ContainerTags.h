// The tags of sound files that have no reader of their own here: FLAC, MP4, Opus, WavPack and their like. libavformat
// reads their headers.
#pragma once

#include "tags/MediaTags.h"

// Looks at a file's first bytes, which sometimes say no more than that a film might lie there: then this is false. It
// spares films the second look.
bool BeginsLikeSong(QIODevice& file);

std::optional<TMediaTags> ReadContainerTags(QIODevice& file); // none: it is a film, or no such file

QByteArray ReadCover(QIODevice& file); // the album's picture, a JPEG or PNG file as a rule; empty: it has none
