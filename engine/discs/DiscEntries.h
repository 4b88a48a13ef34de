// Discs are lists: each song of an audio CD, and each film of a video CD, is an entry.
#pragma once

#include "playlist/EntryList.h"

// What a drive or an image holds. A DVD is one entry: the disc itself. Nothing: no disc is there that plays. It waits
// for the drive.
std::vector<TPlayListEntry> EntriesOfDisc(const QString& place);

// The same for a CUE sheet. Nothing: it belongs to songs, not to the image of a disc.
std::vector<TPlayListEntry> EntriesOfDiscSheet(const QString& fileName);

QStringList VideoCDTracks(const QString& folder); // of a video CD that was mounted or copied there
