// What a ZIP archive holds, as its directory says, or as the headers in front of the data do.
// https://pkware.cachefly.net/webdocs/casestudies/APPNOTE.TXT
#pragma once

#include "core/streams/ZipArchive.h"

constexpr int encryptedFlag = 1 << 0;
constexpr int sizesFollowFlag = 1 << 3; // the header of a streamed entry doesn't know them yet
constexpr int storedMethod = 0, deflatedMethod = 8;

// The entries of the archive that starts at `start`, in the order of their data.
std::vector<TZipArchive::TEntry> ReadZipDirectory(QIODevice& stream, int64_t start);

// Where the data behind a local header starts; nothing when there is no header.
std::optional<int64_t> FindZipData(QIODevice& stream, int64_t header);

// Inflates what stands at `position` in pieces, until `take` wants no more. Returns how many packed bytes that took;
// nothing when they are damaged, end early or are more than `atMost`.
std::optional<int64_t> Inflate(
    QIODevice& stream, int64_t position, int64_t atMost, const std::function<bool(QByteArrayView)>& take);
