// forms/playlist/DeleteConfirmForm.h
// Files leave the disk: the question before it, and the deed.
#pragma once

#include <QStringList>

class QWidget;
struct TPlayer;

// The question is about these files, whichever are selected or play when it is answered.
void AskToDelete(TPlayer& player, const QStringList& fileNames, QWidget* owner);

// Closes the one that is open, deletes them as the options say, and takes their entries from the playlist. One that
// can't be deleted is reported and stays listed.
void DeleteListedFiles(TPlayer& player, const QStringList& fileNames);
