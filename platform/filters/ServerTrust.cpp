/*
 * Keeps the accepted certificates in one map for the whole process, under scheme, host and port,
 * so that Accept and Of find the same entry whatever path an address has.
 */
#include "platform/filters/ServerTrust.h"

#include <QUrl>

#include <map>
#include <mutex>

namespace {

struct TAccepted {
    std::mutex Lock;
    std::map<QString, ServerTrust::Certificate> OfServers; // guarded by Lock
};

TAccepted& Accepted()
{
    static TAccepted accepted;
    return accepted;
}

} // namespace

QString ServerTrust::ServerOf(const QString& address)
{
    const QUrl url(address);
    const int usualPort = url.scheme() == u"https" ? 443 : 80;
    return url.scheme() + "://" + url.host() + ':' + QString::number(url.port(usualPort));
}

void ServerTrust::Accept(const QString& address, const Certificate& certificate)
{
    TAccepted& accepted = Accepted();
    std::lock_guard hold(accepted.Lock);
    accepted.OfServers[ServerOf(address)] = certificate;
}

std::optional<ServerTrust::Certificate> ServerTrust::Of(const QString& address)
{
    TAccepted& accepted = Accepted();
    std::lock_guard hold(accepted.Lock);
    const auto found = accepted.OfServers.find(ServerOf(address));
    // A copy, made while the lock is held, so a later Accept can't change it under the caller.
    return found == accepted.OfServers.end() ? std::nullopt : std::optional(found->second);
}
