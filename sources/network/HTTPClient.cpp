#include "sources/network/HTTPClient.h"

#include <QtGlobal>

namespace {

constexpr int usualPort = 80, usualProxyPort = 8080;
constexpr int redirects[] = { 301, 302, 303, 307, 308 };

// A request has no other letters, though an address may name its file in any.
QByteArray InAscii(const QByteArray& address)
{
    QByteArray escaped;
    for (const char one : address)
        escaped += uchar(one) < 0x80 ? QByteArray(1, one) : '%' + QByteArray(1, one).toHex().toUpper();
    return escaped;
}

} // namespace

bool IsPlainHTTP(const TURLParts& url) { return url.Protocol == "http" && qEnvironmentVariableIsEmpty("http_proxy"); }

bool THTTPClient::Ask(const THTTPMessage& asked)
{
    THTTPMessage request = asked;
    request.RequestURI = InAscii(Proxy ? place.Url : place.Path);
    request.AddHeader("Host", place.HostHeader(usualPort));
    request.AddHeader("Accept", "*/*");
    if (request.Header("User-Agent").isEmpty())
        request.AddHeader("User-Agent", "http_parser");
    if (request.Header("Connection").isEmpty())
        request.AddHeader("Connection", "close");
    request.AddBasicAuthorization(place.User, place.Password);
    if (Proxy)
        request.AddBasicAuthorization(Proxy->User, Proxy->Password, "Proxy-Authorization");
    const TURLParts& peer = Proxy ? *Proxy : place;
    const int port = peer.Port ? peer.Port : Proxy ? usualProxyPort : usualPort;
    if (!Connection.Connect(peer.Host, port) || !Connection.Send(request.Build()))
        return false;
    reader.emplace(Connection);
    auto head = THTTPMessage::Read(*reader);
    if (!head)
        return false;
    answer = std::move(*head);
    body.emplace(*reader, answer);
    return true;
}

bool THTTPClient::Get(const TURLParts& url, const THTTPMessage& request)
{
    place = url;
    const auto isWithinReach = [this] { return Proxy ? place.Protocol == "http" : IsPlainHTTP(place); };
    for (int i = 0; i <= MostRedirects && isWithinReach(); i++) {
        if (!Ask(request))
            break;
        if (std::ranges::find(redirects, answer.Status) == std::end(redirects))
            return true;
        const auto next = FollowRedirect(place, answer.Header("Location"));
        if (!next)
            break;
        place = *next;
    }
    Connection.Disconnect();
    return false;
}

size_t THTTPClient::Recv(std::span<char> to) { return body ? body->Recv(to) : 0; }
