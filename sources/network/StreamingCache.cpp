#include "sources/network/StreamingCache.h"

TStreamingCache::TStreamingCache(std::unique_ptr<THTTPTempStream> stream, int64_t cacheSize)
    : TCachedStream(std::move(stream), cacheSize)
    , source(static_cast<THTTPTempStream&>(Source()))
{
}

bool TStreamingCache::seek(qint64 target)
{
    const bool isThere = TCachedStream::seek(target);
    if (!isThere)
        setErrorString("Cannot move to preposition on streamming...");
    return isThere;
}

void TStreamingCache::Leave()
{
    source.Leave();
    Interrupt(true);
}
