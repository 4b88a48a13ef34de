// Paths as settings store them: what lies in the player's own folders is written without them, so that it is found
// again after the player has moved.
#pragma once

#include <QString>

QString MakeAppRelativePath(const QString& path);
QString ExpandAppRelativePath(const QString& path);

// What to call a file in a title or a list: its name without the folder; an address stays whole.
// A DVD is called as its folder.
QString DisplayNameOfPath(const QString& path);
QString NameOfDisc(const QString& path); // empty: it is no DVD's table
