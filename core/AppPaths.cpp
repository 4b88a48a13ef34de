#include "core/AppPaths.h"

#include "core/archives/ArchiveEntry.h"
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

// Each has a table of the same name: the folder says which disc it is.
QString NameOfDisc(const QString& path)
{
    if (IsWebAddress(path) || NameInFolder(path).compare(u"VIDEO_TS.IFO", Qt::CaseInsensitive) != 0)
        return {};
    const QString folder = path.section('/', -2, -2);
    return folder.compare(u"VIDEO_TS", Qt::CaseInsensitive) == 0 ? path.section('/', -3, -3) : folder;
}

QString DisplayNameOfPath(const QString& path)
{
    if (const auto packed = ParseArchiveEntry(path)) // only the archive knows what it is called there
        return NameInFolder(packed->Archive) + QStringLiteral(" (%1)").arg(packed->Index + 1);
    if (const QString disc = NameOfDisc(path); !disc.isEmpty())
        return disc;
    if (!IsWebAddress(path))
        return NameInFolder(path);
    const QString readable = path.contains(u'%') ? QUrl(path).toDisplayString() : QString(); // empty: it can't be read
    return ReadableNames(readable.isEmpty() ? path : readable);
}
