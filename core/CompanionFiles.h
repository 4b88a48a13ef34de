// Who opens one file of a series gets the others too.
#pragma once

#include "core/texts/TextList.h"

#include <QString>

// Adds the media files of the folder to a list that holds a single file, and sorts it: with wholeFolder all of them,
// else those whose names differ from the file's only in digits and separators ("Show 01.avi", "show_02.mkv").
// `mediaMask` lists the types that count ("*.avi;*.mkv"). Subtitles and folders have no companions.
void AddFolderFilesFor(TTextList& list, bool wholeFolder, const QString& mediaMask, const QString& subtitleMask);

// The same with a length: a file whose name isn't longer than `minLength` has no companions; 0 takes every file.
void AddFolderCompanionFiles(TTextList& list, int minLength, const QString& mediaMask, const QString& subtitleMask);

// What is left of a name without blanks, "-", ".", "_" and the digits 0 to 9.
QString StripSeriesChars(const QString& name);
