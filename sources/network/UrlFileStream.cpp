/*
 * Serves reads at any place of a remote file out of a disk cache that a download thread fills.
 * Open reaches the server, makes a cache of the file's size and gives the download to the thread.
 * Until that has succeeded, reads return 0 bytes and the queries answer zero or empty. ReadAt
 * waits for its range and then copies it from the cache.
 */
#include "sources/network/UrlFileStream.h"

#include "platform/text/FileName.h"
#include "sources/network/DownloadCache.h"
#include "sources/network/DownloadThread.h"

TUrlFileStream::TUrlFileStream() = default;

TUrlFileStream::~TUrlFileStream() = default;

bool TUrlFileStream::Open(const QString& address, const TBlockServerLogin& login, bool orWhole, const QString& ledFrom)
{
    const auto url = ParseURL(NativeName(address));
    auto download = url ? MakeDownload(*url, login, orWhole, ParseURL(NativeName(ledFrom))) : nullptr;
    {
        // GoTo below runs without the lock, so Leave can reach it through `opening`. A Leave that
        // came earlier is noticed here.
        std::lock_guard hold(lock);
        if (isLeft || !download)
            return false;
        opening = download.get();
    }
    const bool isThere = download->GoTo(0);
    // `isLeft` is looked at again for a Leave during GoTo. `opening` is cleared before the
    // download moves on or dies, so Leave can't touch a dead object.
    std::lock_guard hold(lock);
    opening = nullptr;
    cache = isThere && !isLeft ? TDownloadCache::Create(download->Size) : nullptr;
    if (!cache)
        return false;
    size = download->Size;
    hasParts = download->HasParts;
    thread = std::make_unique<TDownloadThread>(std::move(download), *cache);
    return true;
}

size_t TUrlFileStream::ReadAt(int64_t position, std::span<std::byte> to)
{
    // With a size of 1000, 64 bytes wanted at 990 become 10; at 1000 or beyond, none.
    to = to.first(size_t(std::clamp<int64_t>(size - position, 0, int64_t(to.size()))));
    if (to.empty() || !thread)
        return 0;
    const int64_t end = position + int64_t(to.size());
    do {
        switch (thread->WaitFor(position, end)) {
        case TDownloadThread::CalledOff:
            throw EReadFailed("the wait for a server was called off");
        case TDownloadThread::ServerLost:
            throw EServerLost();
        case TDownloadThread::Arrived:
            break;
        }
        if (!cache->Read(position, to))
            throw EReadFailed("the cache can't be read");
    } while (!thread->Has(position, end)); // another reader's bytes may have taken the place meanwhile
    return to.size();
}

void TUrlFileStream::Prefetch(int64_t position)
{
    if (thread)
        thread->Prefetch(position);
}

int64_t TUrlFileStream::BytesArrived() const { return thread ? thread->BytesArrived() : 0; }

int64_t TUrlFileStream::ReadyAhead() const { return thread ? thread->ReadyAhead() : 0; }

bool TUrlFileStream::WaitShortlyFor(int64_t count) const { return thread && thread->WaitShortlyFor(count); }

QString TUrlFileStream::CacheName() const { return cache ? cache->FileName : QString(); }

void TUrlFileStream::Interrupt(bool interrupted)
{
    // After Leave, taking an interrupt back has no effect.
    std::lock_guard hold(lock);
    if (thread)
        thread->Interrupt(interrupted || isLeft);
}

void TUrlFileStream::Leave()
{
    std::lock_guard hold(lock);
    isLeft = true;
    if (opening)
        opening->Interrupt(true);
    if (thread)
        thread->Interrupt(true);
}
