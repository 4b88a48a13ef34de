#include "sources/network/StreammingCachedStream.h"

TStreammingCachedStream::TStreammingCachedStream(std::unique_ptr<THTTPTempStream> stream, int64_t cacheSize)
    : TCachedStream(std::move(stream), cacheSize)
    , source(static_cast<THTTPTempStream&>(Source()))
{
}

bool TStreammingCachedStream::seek(qint64 target)
{
    const bool isThere = TCachedStream::seek(target);
    if (!isThere)
        setErrorString("Cannot move to preposition on streamming...");
    return isThere;
}

void TStreammingCachedStream::Leave()
{
    source.Leave();
    Interrupt(true);
}
