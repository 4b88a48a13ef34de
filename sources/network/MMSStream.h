// Windows Media over a connection of its own, as the oldest of its servers speak it.
// https://learn.microsoft.com/openspecs/windows_protocols/ms-mmsp
#pragma once

#include "sources/network/NetworkSource.h"
#include "sources/network/TcpConnection.h"
#include "sources/network/UrlParts.h"

// What a server sends: a piece of the file, or an answer.
struct TMMSMessage {
    static constexpr int headerKind = 2; // pieces of the header; others have the number of the run that they belong to
    int Kind = 0;
    int Command = 0; // 0: a piece
    uint32_t Prefixes[2] {};
    QByteArray Data;
};
// Nothing: it ended, or makes no sense. Where only a part has come, that is still there for the next call.
std::optional<TMMSMessage> ReadMMSMessage(TIncomingReader& from);

class TMMSStream : public TNetworkSource {
public:
    explicit TMMSStream(const TURLParts& url)
        : url(url)
    {
    }
    bool Open() override;
    std::optional<QByteArray> ReadPacket() override;
    bool SeekToPacket(int64_t packet) override;

    bool IsUnknownHost() const { return client.IsUnknownHost(); }

private:
    TTcpConnection& Connection() override { return client; }
    bool Send(int command, uint32_t prefix1, uint32_t prefix2, const QByteArray& body = {});
    std::optional<TMMSMessage> ReadAnswer();
    bool Introduce();
    bool ReadHeader();
    bool Play(const QByteArray& from);

    const TURLParts url;
    TTcpConnection client;
    std::optional<TIncomingReader> reader;
    uint32_t sequence = 0;
    int run = 4; // each start from another place begins one; what is still on its way of the last is dropped
};
