// How the desktop knows the player: its entry in the menus, its icon, its own two types of files, and the other types
// that a person has given to it. All of it stands in the user's own folders. An installed player
// writes only the last of it, and a portable one nothing.
// Every call waits for files or other programs, so it is for a worker.
#pragma once

#include <QMap>
#include <QStringList>

#include <vector>

struct TAssociation {
    QStringList Extensions; // ".mpg", ".mpeg"; the desktop can't tell them apart
    QStringList Types;      // "video/mpeg"
    QString Description;    // in the desktop's words
    QString Program;        // that opens them, by its name; empty: none does
    bool IsOurs = false;
};

// Writes what differs from what is there. `icons` are PNG files by their size. The answer is the error, or empty.
QString RegisterOwnFileTypes(const QMap<int, QByteArray>& icons);

// Lists those of the extensions ("MKV") that the desktop knows as films, music or lists of them.
std::vector<TAssociation> ListAssociations(const QStringList& extensions);

// For each type, whether the player opens it from now on. One that it gives up goes back to the program that had it.
QString SaveAssociations(const QMap<QString, bool>& types);
