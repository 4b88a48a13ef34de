// A file on a server as if it lay on the disk: it is downloaded into a cache while it is read at any place.
#pragma once

#include "core/streams/ByteSource.h"
#include "sources/network/Download.h"

#include <QString>

#include <mutex>

class TDownloadCache;
class TDownloadThread;

class TUrlFileStream : public IByteSource {
public:
    TUrlFileStream();
    ~TUrlFileStream() override;

    // False: the server doesn't answer or gives no parts of the file, or the disk has no room for it. With `orWhole` a
    // server without parts will do; who reads far ahead then waits for all that comes before. `ledFrom` is asked for
    // another place when the address doesn't answer any more.
    bool Open(
        const QString& address, const TBlockServerLogin& login = {}, bool orWhole = false, const QString& ledFrom = {});

    int64_t Size() override { return size; }
    bool HasParts() const { return hasParts; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override; // waits; throws EServerLost too
    TSupply Supply() override { return TSupply::Arriving; }
    void Prefetch(int64_t position); // what will be read next

    // Any thread, once it is open.
    int64_t BytesArrived() const;
    int64_t ReadyAhead() const override;
    bool WaitShortlyFor(int64_t count) const;
    QString CacheName() const; // the file that holds what has arrived

    void Interrupt(bool interrupted) override;
    void Leave(); // for good, also while it opens

private:
    int64_t size = 0;
    bool hasParts = true;
    std::unique_ptr<TDownloadCache> cache;
    std::unique_ptr<TDownloadThread> thread;

    std::mutex lock; // guards what follows
    IDownload* opening = nullptr;
    bool isLeft = false;
};

class EServerLost : public EReadFailed {
public:
    EServerLost()
        : EReadFailed("the server is gone")
    {
    }
};
