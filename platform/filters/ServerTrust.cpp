#include "platform/filters/ServerTrust.h"

#include <QUrl>

#include <map>
#include <mutex>

namespace {

struct TWords {
    std::mutex Lock;
    std::map<QString, ServerTrust::Word> OfServers; // guarded by Lock
};

TWords& Words()
{
    static TWords words;
    return words;
}

} // namespace

QString ServerTrust::ServerOf(const QString& address)
{
    constexpr int usualPort = 443;
    const QUrl url(address);
    return url.host() + ':' + QString::number(url.port(usualPort));
}

ServerTrust::Word ServerTrust::Of(const QString& address)
{
    TWords& words = Words();
    std::lock_guard hold(words.Lock);
    const auto found = words.OfServers.find(ServerOf(address));
    return found == words.OfServers.end() ? Unasked : found->second;
}

void ServerTrust::Note(const QString& address, Word word)
{
    TWords& words = Words();
    std::lock_guard hold(words.Lock);
    words.OfServers[ServerOf(address)] = word;
}

bool ServerTrust::IsNeeded(const QString& address)
{
    const Word word = Of(address);
    return word == Unasked || word == Refused;
}
