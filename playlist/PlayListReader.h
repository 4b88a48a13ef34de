// Reads lists: PLS and the player's own ".vpl", M3U, RAM, CUE sheets, ASX with its relatives, Internet shortcuts.
#pragma once

#include "playlist/EntryList.h"

#include <QByteArray>

#include <optional>

struct TListContent {
    std::vector<TPlayListEntry> Entries;
    int CurrentIndex = -1; // the row that a PLS list wants selected
};

// From the bytes of a list, its own name (a path or an address: relative names start at its folder) and the extension
// that says what it is (".PLS"). None: this is no list, but perhaps media. A list from the web names only what is on
// the web, never a file or a device of this machine.
std::optional<TListContent> ReadList(QByteArrayView bytes, const QString& name, const QString& extension);

// The same for a file. A list above 64 MB isn't read: who gets none for a file that exists mustn't write it back.
std::optional<TListContent> ReadListFile(const QString& fileName);

std::vector<TPlayListEntry> EntriesOfListFile(const QString& fileName);
