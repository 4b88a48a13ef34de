// video/source/PictureFiles.h
// Photos on the disk. All but the first function wait for the file system.
#pragma once

#include "filterbase/pictures/FastDIB.h"

#include <QStringList>

bool IsPictureName(const QString& name);
QStringList CollectPictures(const QString& folder); // in the order of their names

// It has a picture's name, but moves or is of a kind that only a film's decoder reads.
bool IsFilmInDisguise(const QString& name);

// Upright, on black, in its own proportions unless it `fills`. Empty: damaged, too large, or a film.
TFastDIB LoadPicture(const QString& name, QSize frame, bool fills);
