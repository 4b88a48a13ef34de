#include "playlist/MountedShares.h"

#include "platform/text/FileName.h"
#include "platform/text/FolderNames.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QMap>
#include <QRegularExpression>
#include <QUrl>

namespace {

// GNOME and its relatives name each share's folder by what leads to it: "smb-share:server=cellar,share=films".
QString PathBelow(const QString& folder, const QUrl& address)
{
    const QString scheme = address.scheme(), kind = folder.section(u':', 0, 0);
    if (kind != (scheme == "smb" ? "smb-share" : scheme == "davs" ? "dav" : scheme))
        return {};
    QMap<QString, QString> facts;
    for (const QString& fact : folder.section(u':', 1).split(u','))
        facts[fact.section(u'=', 0, 0)] = WithoutCodes(fact.section(u'=', 1));

    const QString host = facts.contains("server") ? facts["server"] : facts["host"];
    const QString user = address.userName().section(u';', -1); // before it stands a domain
    if (host.compare(address.host(), Qt::CaseInsensitive) != 0 || facts.value("port", "-1").toInt() != address.port()
        || (!user.isEmpty() && user != facts["user"]) || (facts["ssl"] == "true") != (scheme == "davs"))
        return {};

    const QString path = WithoutCodes(address.path(QUrl::FullyEncoded));
    QString start = facts.contains("share") ? u'/' + facts["share"] : facts["prefix"];
    while (start.endsWith(u'/'))
        start.chop(1);
    return path.startsWith(start + u'/', Qt::CaseInsensitive) ? path.sliced(start.size()) : QString();
}

// KDE makes a folder when it is asked for one.
QString AskKde(const QString& address)
{
    constexpr int patience = 30'000; // ms; it may ask for a password
    auto call =
        QDBusMessage::createMethodCall("org.kde.KIOFuse", "/org/kde/KIOFuse", "org.kde.KIOFuse.VFS", "mountUrl");
    call << address;
    const QDBusMessage answer = QDBusConnection::sessionBus().call(call, QDBus::Block, patience);
    return answer.type() == QDBusMessage::ReplyMessage ? answer.arguments().value(0).toString() : QString();
}

} // namespace

QString LastingName(QString name)
{
    static const QRegularExpression session("/kio-fuse-[^/]*/");
    return name.replace(session, "/kio-fuse/");
}

QString NameOnMountedShare(const QString& name)
{
    static const QRegularExpression onKde("^(.*/kio-fuse-[^/]+)/(\\w+)/(.+)");
    if (const auto parts = onKde.match(name); parts.hasMatch() && !LookAt(parts.captured(1))) {
        const QString place = QString::fromLatin1(NativeName(parts.captured(3)).toPercentEncoding("/@:"));
        const QString made = AskKde(parts.captured(2) + "://" + place);
        return made.isEmpty() ? name : made;
    }
    static const QStringList schemes { "afp", "dav", "davs", "fish", "mtp", "nfs", "sftp", "smb", "webdav", "webdavs" };
    const QUrl address(name);
    if (!IsWebAddress(name) || !schemes.contains(address.scheme()))
        return name;
    for (const FolderName& share : NamesIn(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/gvfs")) {
        if (const QString path = PathBelow(NameInFolder(share.Name), address); !path.isEmpty())
            return share.Name + path;
    }
    const QString made = AskKde(name);
    return made.isEmpty() ? name : made;
}

// KDE takes up to half a second for each answer, so it is only asked for the first file of a folder.
QStringList NamesOnMountedShares(const QStringList& names)
{
    QMap<QString, QString> folders; // where those of the names are
    QStringList found;
    for (const QString& name : names) {
        const QString folder = FolderOfFile(name), inside = NameInFolder(name);
        if (const QString place = folders.value(folder); !place.isEmpty()) {
            found += place + (IsWebAddress(name) ? WithoutCodes(inside) : inside);
            continue;
        }
        found += NameOnMountedShare(name);
        if (found.back() != name && names.size() > 1) {
            folders[folder] = FolderOfFile(found.back());
            NamesIn(folders[folder]); // else the share is asked anew for each file that is looked at
        }
    }
    return found;
}
