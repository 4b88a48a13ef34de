// Photos on the disk. Who looks into a file or a folder waits for the file system.
#pragma once

#include "filterbase/pictures/Pixels.h"

#include <QStringList>

#include <stop_token>

bool IsPictureName(const QString& name);
QStringList CollectPictures(const QString& folder); // in the order of their names

// A file with a picture's name that moves, or is of a kind that only a film's decoder reads.
bool IsFilmInDisguise(const QString& name, std::stop_token unwanted = {});

// Upright and fitted into the frame; without one it keeps its size. Empty: damaged, too large, a film, or no longer
// wanted, which ends it with its next read.
TPixels LoadPicture(const QString& name, QSize frame, bool fills, std::stop_token unwanted = {});

// These two read no file.
QSize AllowedFrame(QSize size);
TPixels FitPicture(const QImage& picture, QSize frame, bool fills = false); // on black, in proportion unless it fills
