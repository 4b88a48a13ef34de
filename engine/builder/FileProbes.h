// engine/builder/FileProbes.h
// What a file says about itself that decides who reads it. For workers: each call reads the file.
#pragma once

#include <QString>

// An AVI file whose header makes no sense, or that has no list of its frames, as an unfinished download has none.
bool IsAVIDamaged(const QString& fileName);
