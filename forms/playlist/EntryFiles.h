// The playlist's deeds that have to do with files: adding, replacing, renaming, saving. They ask what must be asked and
// return at once; workers look at the files.
#pragma once

#include <QStringList>

#include <functional>

class TPlayList;
struct TPlayer;

// An entry, for a question about it. The list may change before the answer comes.
class TChosenEntry {
public:
    explicit TChosenEntry(const TPlayList& list); // the focused one
    TChosenEntry(const TPlayList& list, int row);
    int RowIn(const TPlayList& list) const; // -1: it has gone

    const int Row;
    const QString FileName;
};

bool IsWholeFile(const QString& name); // no part of one, nor of a disc: it can be deleted or renamed by itself

// Folders and lists give their entries. Of chosen names only lists go to `position`; of dropped ones only media is
// taken.
enum class TAdding { Chosen, Dropped };
void AddNames(TPlayer& player, QStringList names, int position, TAdding how);
void AskForFilesToAdd(TPlayer& player);
void AskForFolderToAdd(TPlayer& player);
void AskForNameToAdd(TPlayer& player);

// Another file for the focused entry.
void AskForOtherFile(TPlayer& player);
void AskForOtherName(TPlayer& player);
void AskToRenameFile(TPlayer& player); // on the disk

void RemoveMissingEntries(TPlayer& player);
void ShowInFolder(const QString& fileName);

void SavePlayList(TPlayer& player, bool onlySelected);
void ShowSaveError(const QString& error);

// Where no dialog has asked yet: it asks if that file exists, however its name is capitalised. `write` gets the name as
// the file has it.
void UnlessKept(TPlayer& player, const QString& fileName, std::function<void(const QString& name)> write,
    std::function<void()> ifKept = {});
