// Several files, such as the parts of a disc, read as one. The last one may still grow.
// Nobody joins files in this way yet, since each file of a film begins anew: it is for one that was cut anywhere.
#pragma once

#include "core/Int64List.h"
#include "core/streams/CachedStream.h"

#include <vector>

class TFileListStream : public QIODevice {
public:
    TFileListStream() { open(ReadOnly | Unbuffered); }

    int64_t AddFile(const QString& fileName); // the size of all; throws EStreamError when it can't be read
    int FileCount() const { return int(parts.size()); }
    int64_t FileStart(int index) const { return starts.at(size_t(index)); }
    int FileIndexAt(int64_t position) const; // 0 where there is none

    qint64 size() const override;
    bool seek(qint64 target) override; // to the end at most, and false then

protected:
    qint64 readData(char* data, qint64 length) override;
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    std::vector<std::unique_ptr<TCachedStream>> parts;
    TInt64List starts;
    int64_t position = 0;
};
