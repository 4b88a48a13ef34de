#include "playlist/PlayListWriter.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QDir>
#include <QStringBuilder>
#include <QtEndian>

namespace {

// A line holds no breaks, and a reader drops blanks at its ends.
bool FitsInLine(const QString& name)
{
    if (name.trimmed().size() != name.size() || !name.isValidUtf16())
        return false;
    return std::none_of(name.begin(), name.end(), [](QChar character) { return character.unicode() < ' '; });
}

// A reader takes some names for something else than a file beside the list: a comment, another folder, a drive.
bool FitsAsRelative(QStringView name)
{
    return !name.isEmpty() && !QStringView(u"#~</").contains(name[0]) && !name[0].isSpace() && !name.contains(u'\\')
        && name.indexOf(u':') != 1 && !name.startsWith(u"file:", Qt::CaseInsensitive);
}

QString RelativeName(const TPlayListEntry& entry, const QString& folder)
{
    const QString& name = entry.FileName;
    const bool isBelow = !folder.isEmpty() && name.startsWith(folder);
    const bool isBeside = !isBelow && !folder.isEmpty() && name.startsWith(u'/') && entry.RelativeTo == folder;
    QString relative = isBelow ? name.sliced(folder.size()) : isBeside ? QDir(folder).relativeFilePath(name) : "";
    if (relative.startsWith(u'#')) // else a comment
        relative.prepend("./");
    return FitsInLine(name) && FitsAsRelative(relative) ? relative : NameForLine(name);
}

QString TitleOf(const TPlayListEntry& entry)
{
    QString title = entry.ShownTitle();
    for (QChar& character : title) {
        if (character.unicode() < ' ')
            character = u' ';
    }
    return title;
}

QString AsxText(std::span<const TPlayListEntry> entries)
{
    QString text = QStringLiteral("<Asx Version = \"3.0\" >\r\n<Param Name = \"Name\" Value = \"PlayList\" />\r\n");
    for (const TPlayListEntry& entry : entries) {
        text += u"<Entry>\r\n<Title>\"" % TitleOf(entry).toHtmlEscaped() % u"\"</Title>\r\n<Ref href = \""
            % NameForLine(entry.FileName).toHtmlEscaped() % u"\"/>\r\n</Entry>\r\n\r\n";
    }
    return text % u"</Asx>\r\n";
}

QString M3uText(std::span<const TPlayListEntry> entries, const QString& folder)
{
    QString text = QStringLiteral("#EXTM3U\r\n");
    for (const TPlayListEntry& entry : entries) {
        text += u"#EXTINF:" % QString::number(entry.LengthMs / 1000) % u',' % TitleOf(entry) % u"\r\n"
            % RelativeName(entry, folder) % u"\r\n";
    }
    return text;
}

QString PlsText(std::span<const TPlayListEntry> entries, const QString& folder)
{
    QString text = QStringLiteral("[playlist]\r\n");
    int number = 0;
    for (const TPlayListEntry& entry : entries) {
        const QString key = QString::number(++number) % u'=';
        text += u"File" % key % RelativeName(entry, folder) % u"\r\nTitle" % key % TitleOf(entry) % u"\r\nLength" % key
            % QString::number(entry.LengthMs) % u"\r\nPlayed" % key % QString::number(int(entry.Played)) % u"\r\n";
    }
    text += u"NumberOfEntries=" % QString::number(number) % u"\r\nVersion=2\r\n";
    return text;
}

// "ByExtension": none of them.
TListFormat FormatOf(const QString& fileName)
{
    const QString extension = ExtensionOfFile(fileName).toLower();
    return extension == u".asx"                         ? TListFormat::Asx
        : extension == u".m3u" || extension == u".m3u8" ? TListFormat::M3u
        : extension == u".pls"                          ? TListFormat::Pls
        : extension == u".vpl"                          ? TListFormat::Own
                                                        : TListFormat::ByExtension;
}

// In place: each copy of a long list would leave megabytes with the worker that saves it.
QByteArrayView InUtf16(QString& text)
{
    QChar* units = text.data();
    qToLittleEndian<quint16>(units, text.size(), units);
    return { reinterpret_cast<const char*>(units), text.size() * 2 };
}

} // namespace

QString NameForLine(const QString& name)
{
    return name.startsWith(u'/') && !FitsInLine(name) ? AddressOfFile(name) : name;
}

QString ListFileName(TListFormat format, const QString& fileName)
{
    static constexpr const char* extensions[] = { ".VPL", ".ASX", ".M3U", ".PLS", ".VPL" };
    const TListFormat named = FormatOf(fileName);
    const bool fits = named != TListFormat::ByExtension && (format == named || format == TListFormat::ByExtension);
    return fits ? fileName : QString(fileName + QLatin1StringView(extensions[int(format)]));
}

bool WriteListFile(
    TListFormat format, QString& fileName, std::span<const TPlayListEntry> entries, int currentIndex, QString* error)
{
    fileName = ListFileName(format, fileName);
    const QString folder = FolderOfFile(fileName);
    switch (FormatOf(fileName)) {
    case TListFormat::Asx:
        return WriteFile(fileName, AsxText(entries).toUtf8(), error);
    case TListFormat::M3u:
        return WriteFile(fileName, M3uText(entries, folder).toUtf8(), error);
    case TListFormat::Pls:
        return WriteFile(fileName, PlsText(entries, folder).toUtf8(), error);
    default:
        QString text = PlsText(entries, folder);
        text.prepend(QChar::ByteOrderMark);
        text += u"CurrentIndex=" % QString::number(currentIndex) % u"\r\n";
        return WriteFile(fileName, InUtf16(text), error);
    }
}
