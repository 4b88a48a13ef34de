// Albums are made, renamed, copied and deleted: the questions before it. All but the first mean the album that is
// shown.
#pragma once

struct TPlayer;

void AskForNewAlbum(TPlayer& player);
void AskToRenameAlbum(TPlayer& player);
void AskToCopyAlbum(TPlayer& player, bool onlySelected);
void AskToDeleteAlbum(TPlayer& player);

void ClearPlayList(TPlayer& player); // whatever is shown; it asks before a stored album loses its entries
