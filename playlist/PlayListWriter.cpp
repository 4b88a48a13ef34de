#include "playlist/PlayListWriter.h"

#include "core/AppPaths.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/ListBuilder.h"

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

// What the list says of an entry that it was read from.
struct TRemarks {
    explicit TRemarks(const TPlayListEntry& entry)
    {
        for (const QStringView whole : LinesOf(entry.Listed.Lines)) {
            const QString line = whole.trimmed().toString();
            if (Name.isEmpty() && !line.startsWith(u'#'))
                Name = line;
            else if (!line.startsWith(u"#EXT-X-")) // which would make a film in pieces of the whole list
                (Name.isEmpty() ? Above : Below) += line;
        }
    }

    QStringList Above, Below;
    QString Name;
};

QString NameForList(const TPlayListEntry& entry, const QString& folder, const QString& listed)
{
    const QString& name = entry.StoredName();
    const bool isInFolder = entry.Listed.List && entry.Listed.List->Folder == folder;
    if (!entry.Listed.IsRenamed && (isInFolder || entry.Listed.IsWhole) && !listed.isEmpty() && FitsInLine(listed))
        return listed;
    const bool isBelow = !folder.isEmpty() && name.startsWith(folder);
    const bool isBeside = isInFolder && listed.startsWith(u"..") && name.startsWith(u'/'); // both may move together
    QString relative = isBelow ? name.sliced(folder.size()) : isBeside ? QDir(folder).relativeFilePath(name) : "";
    if (relative.startsWith(u'#')) // else a comment
        relative.prepend("./");
    return FitsInLine(name) && FitsAsRelative(relative) ? relative : NameForLine(name);
}

QString TitleOf(const TPlayListEntry& entry)
{
    const bool isNameless = entry.Title.isEmpty() && !entry.OwnName.isEmpty();
    QString title = isNameless ? DisplayNameOfPath(entry.OwnName) : entry.ShownTitle();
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
            % NameForList(entry, {}, TRemarks(entry).Name).toHtmlEscaped() % u"\"/>\r\n</Entry>\r\n\r\n";
    }
    return text % u"</Asx>\r\n";
}

// The first line may also say where the television programme is found.
QString HeadOfList(QStringView text)
{
    constexpr qsizetype longest = 8192;
    return text.startsWith(u"#EXTM3U") ? LinesOf(text.left(longest)).front().trimmed().toString() : QString();
}

// Other programs know more of an entry than is read of it, such as its group and its logo.
QString M3uLines(const TPlayListEntry& entry, const QString& folder)
{
    TRemarks remarks(entry);
    QStringList& above = remarks.Above;
    qsizetype last = above.size() - 1;
    while (last >= 0 && !IsM3uTitle(above[last]) && !IsTakenOut(above[last]))
        last--;
    const bool hasTitle = last >= 0 && IsM3uTitle(above[last]);
    const QString start = hasTitle ? above[last].first(StartOfM3uTitle(above[last])) : QString();
    if (entry.Listed.IsRetitled && start.endsWith(u','))
        above[last] = start + TitleOf(entry);
    else if (entry.Listed.IsRetitled || !hasTitle)
        above += u"#EXTINF:" % QString::number(entry.LengthMs / 1000) % u',' % TitleOf(entry);
    return (above << NameForList(entry, folder, remarks.Name) << remarks.Below).join(u"\r\n") % u"\r\n";
}

QString M3uText(std::span<const TPlayListEntry> entries, const QString& folder)
{
    QString head, text;
    for (const TPlayListEntry& entry : entries) {
        if (head.isEmpty() && entry.Listed.List)
            head = HeadOfList(entry.Listed.List->Text);
        text += M3uLines(entry, folder);
    }
    return (head.isEmpty() ? QStringLiteral("#EXTM3U") : head) % u"\r\n" % text;
}

QString PlsText(std::span<const TPlayListEntry> entries, const QString& folder)
{
    QString text = QStringLiteral("[playlist]\r\n");
    int number = 0;
    for (const TPlayListEntry& entry : entries) {
        const QString key = QString::number(++number) % u'=';
        text += u"File" % key % NameForList(entry, folder, TRemarks(entry).Name) % u"\r\nTitle" % key % TitleOf(entry)
            % u"\r\nLength" % key % QString::number(entry.LengthMs) % u"\r\nPlayed" % key
            % QString::number(int(entry.Played)) % u"\r\n";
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
