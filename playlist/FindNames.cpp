#include "playlist/FindNames.h"

#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "playlist/MountedShares.h"

namespace {

// Folders may be wild too: "/films/*/*.mkv".
QStringList FindMatches(const QString& pattern)
{
    if (LookAt(pattern))
        return { pattern };
    const auto isWild = [](const QString& text) { return text.contains(u'*') || text.contains(u'?'); };
    const QString name = NameInFolder(pattern);
    const QString folder = FolderOfFile(pattern);
    if (!isWild(pattern) || folder.size() >= pattern.size())
        return {};
    QStringList found;
    for (const QString& each : isWild(folder) ? FindMatches(folder.chopped(1)) : QStringList(folder)) {
        const QString inside = each.endsWith(u'/') ? each : each + u'/';
        if (!isWild(name)) {
            if (LookAt(inside + name))
                found += inside + name;
            continue;
        }
        for (const FolderName& entry : NamesIn(inside)) {
            const QString entryName = NameInFolder(entry.Name);
            if (MatchesPattern(entryName, name) && (!entryName.startsWith(u'.') || name.startsWith(u'.')))
                found += entry.Name;
        }
    }
    return found;
}

} // namespace

QStringList FindNames(const QStringList& names)
{
    QStringList found;
    for (const QString& name : NamesOnMountedShares(names))
        found += IsWebAddress(name) ? QStringList(name) : FindMatches(name);
    if (found.isEmpty())
        found = names.first(std::min<qsizetype>(names.size(), 1));
    std::stable_sort(found.begin(), found.end(),
        [](const QString& one, const QString& other) { return CompareNatural(one, other) < 0; });
    return found;
}

bool IsOwnPipe(const QString& name)
{
    return name == "/dev/stdin" || name.startsWith("/dev/fd/") || name.startsWith("/proc/self/");
}
