/*
 * Lays files end to end under one run of places. starts holds where each begins, parallel to
 * parts, and readData goes from part to part, giving each its own position before it reads. Only
 * the last part's size is looked up anew; the others keep the share they had when the next was
 * added.
 */
#include "core/streams/FileListStream.h"

#include "core/streams/GrowingFileStream.h"

#include <algorithm>

int64_t TFileListStream::AddFile(const QString& fileName)
{
    auto file = std::make_unique<TGrowingFileStream>(fileName, ReadOnly | Unbuffered);
    const int64_t start = size();
    parts.push_back(std::make_unique<TCachedStream>(std::move(file), 2 << 20));
    starts.push_back(start);
    return size();
}

int TFileListStream::FileIndexAt(int64_t place) const
{
    // Finds the last part that starts at or before the place: with starts 0, 100 and 250, place
    // 100 gives 1. Of an empty part and its successor, which start together, it takes the later.
    const auto next = std::upper_bound(starts.begin(), starts.end(), place);
    return std::max(int(next - starts.begin()) - 1, 0);
}

qint64 TFileListStream::size() const { return parts.empty() ? 0 : starts.back() + parts.back()->size(); }

bool TFileListStream::seek(qint64 target)
{
    position = std::clamp<qint64>(target, 0, size());
    return QIODevice::seek(position) && position == target;
}

qint64 TFileListStream::readData(char* data, qint64 length)
{
    qint64 done = 0;
    for (size_t i = size_t(FileIndexAt(position)); i < parts.size() && done < length; i++) {
        // A part that has grown since it was added gives no more than its share.
        const int64_t left = i + 1 < parts.size() ? starts[i + 1] - position : length - done;
        const int64_t wanted = std::min<int64_t>(length - done, left);
        parts[i]->seek(position - starts[i]);
        const int64_t got = parts[i]->read(data + done, wanted);
        if (got < 0 && done == 0) {
            setErrorString(parts[i]->errorString());
            return -1;
        }
        done += std::max<int64_t>(got, 0);
        position += std::max<int64_t>(got, 0);
        if (got < wanted)
            break; // one that has shrunk: what follows stands elsewhere
    }
    return done;
}
