// What an album asks of its list file. All of it may block.
#pragma once

#include "playlist/PlayListSettings.h"

#include <optional>

// None: it is there, but what it holds is not known.
std::optional<TEntryList> ReadAlbumFile(const QString& name, const TPlayListSettings& settings);

// Lengths and marks of what was played. Other programs' lists have no place for them, and more than is read of them.
bool KeepsWhatPlayed(const QString& file);

// For one that is missing: so is all that stood beside it. Nobody has deleted it then, but its disk isn't there.
bool IsDiskAway(const QString& file);

// Appends those of the file's entries that `entries` lacks. False: what the file holds is not known.
bool AddUnlisted(std::vector<TPlayListEntry>& entries, const QString& file);

// Replaces them by the file's, which take over what was played of them.
bool MarkPlayed(std::vector<TPlayListEntry>& entries, const QString& file);

// A file as it was when it was last read or written here. Only one job at a time may look at it.
class TFileSighting {
public:
    explicit TFileSighting(const QString& file);

    const QString File;
    void Note();
    bool IsOutdated() const; // never before the first note, nor while the file is missing

private:
    std::optional<std::pair<int64_t, int64_t>> stamp; // size and time
};
