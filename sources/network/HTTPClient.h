// Fetches from web servers and stations over plain HTTP, and gives the bytes as they come.
#pragma once

#include "sources/network/HTTPMessage.h"
#include "sources/network/TcpConnection.h"
#include "sources/network/UrlParts.h"

class THTTPClient : public IIncoming {
public:
    // Follows redirects, as long as they lead to plain HTTP. False: no answer, or one that leads elsewhere.
    bool Get(const TURLParts& url, const THTTPMessage& request = {});
    const THTTPMessage& Answer() const { return answer; }
    const TURLParts& Place() const { return place; } // that answered, behind all redirects

    size_t Recv(std::span<char> to) override; // the body

    std::optional<TURLParts> Proxy; // gets the requests in place of their servers
    TTcpConnection Connection;
    int MostRedirects = 5;

private:
    bool Ask(const THTTPMessage& request);

    TURLParts place;
    THTTPMessage answer;
    std::optional<TIncomingReader> reader;
    std::optional<THTTPBody> body;
};

// Whether the player's own code reaches an address, or leaves it to the machine's reader, which knows encrypted
// connections and proxies.
bool IsPlainHTTP(const TURLParts& url);
