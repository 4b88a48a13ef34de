// A request to a web server or a station, or the head of its answer.
#pragma once

#include "sources/network/Incoming.h"

#include <utility>
#include <vector>

class THTTPMessage {
public:
    // A request.
    QByteArray Method = "GET";
    QByteArray RequestURI = "/";
    int MinorVersion = 1;
    void AddHeader(const QByteArray& name, const QByteArray& value) { headers.emplace_back(name, value); }
    void AddBasicAuthorization(const QByteArray& user, const QByteArray& password,
        const QByteArray& name = "Authorization"); // nothing without a user
    QByteArray Build() const;

    // An answer, up to its empty line. Nothing: it is none, was cut off, or goes on for too long.
    static std::optional<THTTPMessage> Read(TIncomingReader& from);
    QByteArray Protocol; // "HTTP/1.1", "ICY"
    int Status = 0;

    // Blind to the case of names.
    QByteArray Header(const QByteArray& name) const; // the first; empty: there is none
    std::optional<int64_t> ContentLength() const;

private:
    std::vector<std::pair<QByteArray, QByteArray>> headers;
};

// What follows that head, however it is packed: up to its stated length, in chunks, or to the end of the connection.
class THTTPBody : public IIncoming {
public:
    THTTPBody(TIncomingReader& from, const THTTPMessage& head);
    size_t Recv(std::span<char> to) override;

private:
    bool BeginChunk();

    TIncomingReader& from;
    const bool isInChunks;
    int64_t left; // of the body, or of the chunk
    bool hasEnded = false;
};
