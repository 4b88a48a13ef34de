#include "core/Extensions.h"

#include "platform/text/FileName.h"

namespace {

// "*.mp3" and ".mp3" are "mp3".
QStringView WithoutDot(QStringView extension)
{
    if (extension.startsWith(u"*."))
        return extension.sliced(2);
    return extension.startsWith(u'.') ? extension.sliced(1) : extension;
}

} // namespace

bool MatchesExtensionMask(QStringView maskList, QStringView extension)
{
    const QStringView wanted = WithoutDot(extension);
    if (wanted.isEmpty())
        return false;
    for (const QStringView line : maskList.split(u'\n')) {
        for (const QStringView mask : line.split(u';')) {
            if (MatchesPattern(wanted, WithoutDot(mask.trimmed())))
                return true;
        }
    }
    return false;
}

bool IsSkinFile(QStringView name) { return ExtensionOfFile(name).compare(u".vsf", Qt::CaseInsensitive) == 0; }
