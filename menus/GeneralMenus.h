// The menus that belong to no picture, sound or subtitle: opening, playing, lists and the program's own matters.
#pragma once

#include "commands/MenuNode.h"

TMenuNode OpenMenu(TPlayer& player);
TMenuNode DirectGoMenu(TPlayer& player);
TMenuNode CloseMenu(TPlayer& player);
TMenuNode PlayControlMenu(TPlayer& player);
TMenuNode BookmarkMenu(TPlayer& player);
TMenuNode ConfigSelListMenu(TPlayer& player);
TMenuNode SkinSelectMenu(TPlayer& player);
TMenuNode LanguageSelectMenu(TPlayer& player);
TMenuNode FilterSetMenu(TPlayer& player);
TMenuNode OptionsMenu(TPlayer& player);
TMenuNode PlaylistPopupMenu(TPlayer& player);

// Their sub-menus that have a file of their own.
TMenuNode RepeatPlayMenu(TPlayer& player);
TMenuNode PlayModeMenu(TPlayer& player);
TMenuNode ColorThemeMenu(TPlayer& player);

// A mode as a row. Choosing the one that holds goes back to the first.
TMenuNode DirPlayModeRow(TPlayer& player, const QString& name, const QString& caption, int mode);
TMenuNode AlbumPlayModeRow(TPlayer& player, const QString& name, const QString& caption, int mode);
