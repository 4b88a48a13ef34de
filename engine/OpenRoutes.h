// Ways to an item that pass by the open dialog: the last one, a whole folder. All return at once; workers look at the
// files.
#pragma once

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "platform/text/Files.h"

class IEngineHost;

// What is opened takes the place of the default album's entries, never of another album's.
void ResetToDefaultAlbum(TPlayer& player);

bool PlayLastFile(TPlayer& player); // from where it was left; false: there is none

inline constexpr TMessage startPlay { "StartPlay", "여는 중..." };

// A disk or a server may have to wake before anything is known of a file. `isWaiting` is asked after a moment.
void SayIfItTakesLong(TPlayer& player, std::function<bool()> isWaiting);

void SayPhotosLeftOut(IEngineHost& host, int count); // of a folder with films

enum class TFolderUse { Enqueue, Replace, PlayFirst, PlayByMode }; // playing replaces the playlist, too
void OpenFolder(TPlayer& player, const QString& folder, bool withSubfolders, TFolderUse use);

// Sub-folders, then the files that fit a mask ("*.AVI;*.MKV"), each by their names. Hidden ones stay out. It may block.
std::vector<FileEntry> ListForBrowsing(const QString& folder, const QString& mask);

// Which of the names are local files that are gone. An address is never missing.
void FindMissing(TPlayer& player, const QStringList& names, std::function<void(const QStringList&)> then);
