// Albums are made, renamed, copied and deleted: the questions before it. All but the first mean the album that is
// shown.
#pragma once

#include "widgets/MessageForm.h"

struct TPlayer;

void AskForNewAlbum(TPlayer& player);
void AskToRenameAlbum(TPlayer& player);
void AskToCopyAlbum(TPlayer& player, bool onlySelected);
void AskToDeleteAlbum(TPlayer& player);

void ClearPlayList(TPlayer& player); // whatever is shown; it asks before a stored album loses its entries

// `deed` changes what is shown, and follows a yes where that is a stored album; else it is done at once.
void AskWhereStored(
    TPlayer& player, const QString& question, std::function<void()> deed, TMessageButton standard = YesButton);
