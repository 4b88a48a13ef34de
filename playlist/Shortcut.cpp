#include "playlist/Shortcut.h"

#include "core/streams/ByteReader.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QStringDecoder>

// https://learn.microsoft.com/en-us/openspecs/windows_protocols/ms-shllink/
QString TargetOfShortcut(const QString& fileName)
{
    constexpr int64_t headSize = 0x4C, flagsAt = 0x14, largest = 1 << 20;
    enum { HasIdList = 1, HasLinkInfo = 2, HasName = 4, HasRelativePath = 8, IsUnicode = 0x80 };
    const auto bytes = ReadFile(fileName, largest);
    if (!bytes)
        return {};
    TByteReader link(*bytes);
    const bool isLink = link.ReadLE32() == headSize;
    link.SeekTo(flagsAt);
    const uint32_t flags = link.ReadLE32();
    link.SeekTo(headSize);
    if (flags & HasIdList)
        link.Skip(link.ReadLE16());
    if (flags & HasLinkInfo) // its size counts itself
        link.Skip(std::max<int64_t>(link.ReadLE32(), 4) - 4);
    const auto readText = [&] {
        const int length = link.ReadLE16();
        return flags & IsUnicode ? QString(QStringDecoder(QStringDecoder::Utf16LE)(link.ReadBlock(length * 2)))
                                 : TextFromBytes(link.ReadBlock(length));
    };
    if (flags & HasName)
        (void)readText();
    const QString target = flags & HasRelativePath ? readText() : QString(); // "..\Films\a.avi"
    if (!isLink || link.HasRunOut() || target.isEmpty())
        return {};
    return FindIgnoringCase(NameFromElsewhere(target, FolderOfFile(fileName)));
}
