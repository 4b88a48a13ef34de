// Windows Media over HTTP, in chunks. A first request gets the header, and a second one the streams that are chosen.
// https://learn.microsoft.com/openspecs/windows_protocols/ms-wmsp
#pragma once

#include "sources/network/HTTPClient.h"
#include "sources/network/NetworkSource.h"

struct TASFChunk {
    enum TType { Header = 'H', Data = 'D', Change = 'C', End = 'E' };
    char Type = 0;
    QByteArray Bytes;
};
// Nothing: it ended, or makes no sense. Where only a part has come, that is still there for the next call.
std::optional<TASFChunk> ReadASFChunk(TIncomingReader& from);

class TASFHTTPStream : public TNetworkSource {
public:
    explicit TASFHTTPStream(const TURLParts& url, std::optional<TURLParts> proxy = {}, bool onlyBroadcasts = false);
    bool Open() override;
    std::optional<QByteArray> ReadPacket() override;

private:
    TTcpConnection& Connection() override { return client.Connection; }
    bool Ask(int request);
    bool ReadHeader();

    const bool onlyBroadcasts;
    TURLParts url;
    THTTPClient client;
    std::optional<TIncomingReader> chunks;
};

// The streams to ask for: one of sound and one of pictures, the best that the connection carries.
struct TASFStreamSelect {
    int Audio = 0, Video = 0; // 0: none
};
TASFStreamSelect SelectASFStreams(const std::map<int, TAsfStream>& streams, uint32_t limit = UINT32_MAX);
