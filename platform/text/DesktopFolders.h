// platform/text/DesktopFolders.h
// Where all of a person's programs keep their things, each folder with its "/" at the end.
// https://specifications.freedesktop.org/basedir-spec/latest/
#pragma once

#include <QString>

QString ConfigHome();
QString DataHome();
QString CacheHome(); // what may be lost

QString ProgramFile(); // by which the desktop starts the player
