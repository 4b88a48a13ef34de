// A stream without end for a parser: it is read ahead, and some of it can be read again.
#pragma once

#include "core/streams/CachedStream.h"
#include "sources/network/HTTPTempStream.h"

class TStreamingCache : public TCachedStream {
public:
    static constexpr int64_t usualCache = 5 << 20;

    explicit TStreamingCache(std::unique_ptr<THTTPTempStream> source, int64_t cacheSize = usualCache);
    ~TStreamingCache() override { source.Leave(); }

    bool seek(qint64 target) override; // false, and errorString says why: it is there no more
    bool IsLost() const { return source.IsLost(); }
    void Leave(); // for good, from any thread

private:
    THTTPTempStream& source; // the base owns it
};
