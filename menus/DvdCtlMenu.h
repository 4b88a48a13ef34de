#pragma once

#include "commands/MenuNode.h"

TMenuNode DVDCtlMenu(TPlayer& player);
std::vector<TMenuNode> DvdOpenRows(TPlayer& player); // of the menu that opens items
TMenuNode::TRows DvdSoundRows(TPlayer& player);      // the sounds of the title that plays

// For the keys that lead to the next sound and the next subtitles. False: no title of a disc plays that has any.
bool NextSoundOfDisc(TPlayer& player);
bool NextSubpictureOfDisc(TPlayer& player); // behind the last there are none

// Subtitles of the title have a switch of their own. Nothing: none plays that has any.
std::optional<bool> ShowsSubpicturesOfDisc(TPlayer& player);
void SwitchSubpicturesOfDisc(TPlayer& player);
