// forms/playlist/DeleteConfirmForm.h
// Files leave the disk: the question before it, and the deed.
#pragma once

#include "widgets/Dialog.h"

struct TPlayer;

class TDeleteConfirmForm : public TDialog {
public:
    TDeleteConfirmForm(TPlayer& player, const QString& fileName, QWidget* owner); // accepted: go on
};

// Closes the file if it is open, deletes it as the options say, and takes its entries from the playlist. One that
// can't be deleted is reported and stays listed.
void DeleteListedFile(TPlayer& player, const QString& fileName);
