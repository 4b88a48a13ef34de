#include "engine/UrlHistory.h"

#include "core/archives/ArchiveEntry.h"
#include "core/settings/SettingsStore.h"

#include <algorithm>

namespace {

constexpr auto keyName = "URLHistroy"; // spelt so in settings that exist
constexpr int kept = 20;               // besides the newest

} // namespace

// Only this part changes: the rest stays as it was typed.
QString AddressWithoutPassword(const QString& address)
{
    const qsizetype scheme = address.indexOf(u"://");
    if (scheme < 0)
        return address;
    const qsizetype start = scheme + 3;
    const auto isEnd = [](QChar character) { return QStringView(u"/?#").contains(character); };
    const qsizetype end = std::find_if(address.begin() + start, address.end(), isEnd) - address.begin();
    const qsizetype host = address.left(end).lastIndexOf(u'@');
    const qsizetype password = address.indexOf(u':', start);
    const QString place = password >= 0 && password < host ? address.left(password) + address.sliced(host, end - host)
                                                           : address.left(end);
    const QString rest = address.sliced(end);
    const bool isProxy = address.startsWith(u"http_proxy://", Qt::CaseInsensitive); // another address follows
    return place + (isProxy ? AddressWithoutPassword(rest) : rest);
}

QStringList TUrlHistory::List() const
{
    const TSettingsKey key = settings.OpenIdentity().Open(keyName);
    QStringList addresses = key.GetValueNames();
    std::stable_sort(addresses.begin(), addresses.end(), [&](const QString& first, const QString& second) {
        return key.ReadString(first).toInt() < key.ReadString(second).toInt();
    });
    return addresses;
}

void TUrlHistory::AddUrlHistory(const QString& name)
{
    if (!name.contains(u"://") || IsInArchive(name)) // nobody types those
        return;
    const QString address = AddressWithoutPassword(name);
    QStringList addresses = List().mid(0, kept);
    addresses.removeAll(address);
    addresses.prepend(address);
    const TSettingsKey identity = settings.OpenIdentity();
    identity.DeleteKey(keyName);
    const TSettingsKey key = identity.Open(keyName);
    for (int i = 0; i < addresses.size(); i++)
        key.WriteString(addresses[i], QString::number(i));
}
