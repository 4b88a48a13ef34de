// Where all of a person's programs keep their things, each folder with its "/" at the end.
// https://specifications.freedesktop.org/basedir-spec/latest/
#pragma once

#include <QString>

#include <cstdint>

QString ConfigHome();
QString DataHome();
QString CacheHome();                  // what may be lost
QString DocumentsHome();              // as it was at the start: desktops keep its name in a file
bool IsOfHome(const QString& folder); // it is one of these, lies in one or leads to one

// Whether the disk on which an open file lies can take so much more, beside what others need meanwhile.
bool HasRoomFor(int64_t bytes, int file);

QString ProgramFile(); // by which the desktop starts the player
