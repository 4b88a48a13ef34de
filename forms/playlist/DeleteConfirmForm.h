// Files leave the disk: the question before it, and the deed.
#pragma once

#include <QStringList>

class QWidget;
struct TPlayer;

// Both are about these files, whichever are selected or play when a question is answered. The one that is open is
// closed, and the entries leave the playlist. A file that can't be deleted is reported and stays listed.
void AskToDelete(TPlayer& player, const QStringList& fileNames, QWidget* owner);
void MoveToTrash(TPlayer& player, const QStringList& fileNames, QWidget* owner); // asks only where there is no trash
