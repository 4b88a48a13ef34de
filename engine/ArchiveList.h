// Archives, discs and their images are lists too: each film and song in them is an entry.
#pragma once

#include "playlist/EntryList.h"

// Nothing for an archive without media, a drive without a disc, and a name that is no list.
std::vector<TPlayListEntry> EntriesOfListOrArchive(const QString& fileName, const QString& mediaFileMask);

// An archive with subtitles and without media: it goes with a film.
bool IsSubtitleArchive(const QString& fileName, const QString& mediaFileMask, const QString& subtitleExtensions);
