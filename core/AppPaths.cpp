#include "core/AppPaths.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QUrl>

QString MakeAppRelativePath(const QString& path)
{
    for (const QString& folder : { ShippedFolder(), UserFolder() }) {
        if (path.startsWith(folder))
            return path.mid(folder.size());
    }
    return path;
}

QString ExpandAppRelativePath(const QString& path)
{
    if (path.isEmpty())
        return {};
    const QString name = NameFromElsewhere(path.startsWith("./") ? path.mid(2) : path, UserFolder());
    if (!name.startsWith(UserFolder()))
        return name;
    const QString found = FindShipped(name.mid(UserFolder().size()));
    return found.isEmpty() ? name : found;
}

QString DisplayNameOfPath(const QString& path)
{
    if (!IsWebAddress(path))
        return NameInFolder(path);
    const QString readable = path.contains(u'%') ? QUrl(path).toDisplayString() : QString(); // empty: it can't be read
    return ReadableNames(readable.isEmpty() ? path : readable);
}
