// What AVI files say about themselves, outside any graph. For workers: each call reads the files.
#pragma once

#include "core/streams/ByteSource.h"
#include "platform/graph/Time.h"

#include <QStringList>

#include <stop_token>
#include <vector>

// Whether the usual splitters will do.
enum TAviIndexState {
    NoAvi,
    DamagedAvi,   // its header makes no sense, or there is no list of its chunks
    IndexedStart, // further parts follow those that the list names
    IndexedAvi,
};
TAviIndexState CheckAVIIndex(const QString& fileName);
TAviIndexState CheckAVIIndex(IByteSource& source); // throws EReadFailed

// The times of the key frames of its first picture stream, ascending, also where no index lists them. Empty: the file
// doesn't say.
std::vector<Time> GetAVIKeyFrameList(const QString& fileName, std::stop_token stop = {});

// Leaves those files, from the first on, whose streams continue those of the first.
void TrimAVIJoinList(QStringList& files);

// Puts another rate of pictures into the headers: `rate` in `scale` seconds. False: nothing was changed.
bool WriteAVIFrameRate(const QString& fileName, uint32_t rate, uint32_t scale);
