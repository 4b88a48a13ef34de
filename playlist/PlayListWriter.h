// Writes lists that other players open too. ASX, M3U and PLS are UTF-8; the player's own list is UTF-16 with its mark.
#pragma once

#include "playlist/EntryList.h"

#include <QByteArray>

#include <span>

// The numbers are the rows of the save dialog's filter.
enum class TListFormat { ByExtension, Asx, M3u, Pls, Own };

// A name with line breaks, or with bytes that aren't text, becomes a "file://" address.
QString NameForLine(const QString& name);

QString ListFileName(TListFormat format, const QString& fileName); // under which it would be written

// Adds the format's extension to the name where it lacks it: the caller goes on with that name. The file is replaced
// as a whole or not at all; `error` then says why.
bool WriteListFile(TListFormat format, QString& fileName, std::span<const TPlayListEntry> entries, int currentIndex,
    QString* error = nullptr);
