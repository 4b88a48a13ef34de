// Entries as text: the line "_VTL_LIST", then for each its file, U+0001 and its title.
#pragma once

#include "playlist/EntryList.h"

QString ClipboardText(const TEntryList& list);                       // of the selected rows and the focused one
std::vector<TPlayListEntry> EntriesOfClipboard(const QString& text); // none of any other text
