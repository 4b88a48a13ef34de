#include "menus/OpenLink.h"

#include "engine/FileTypes.h"
#include "engine/OpenQueue.h"
#include "platform/text/FileName.h"

#include <QUrl>

void OpenLink(TPlayer& player, const QString& target)
{
    const QString scheme = QUrl(target).scheme();
    const TFileTypeOptions& types = player.Options<TFileTypeOptions>();
    const QStringList media = SplitNames(QString(types.Video.Extensions) + u';' + types.Audio.Extensions);
    if (scheme == u"http" || scheme == u"https")
        player.Queue->Open({ { target } });
    else if ((scheme.isEmpty() || scheme == u"file") && !target.startsWith(u"//")
        && media.contains(ExtensionOfFile(target).mid(1), Qt::CaseInsensitive))
        player.Queue->Open({ { NameFromElsewhere(target, "/") } });
}
