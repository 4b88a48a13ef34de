// engine/ArchiveList.h
// Archives are lists too: each film and song in them is an entry.
#pragma once

#include "playlist/EntryList.h"

// Nothing for an archive without media, and for a name that is no list.
std::vector<TPlayListEntry> EntriesOfListOrArchive(const QString& fileName, const QString& mediaFileMask);
