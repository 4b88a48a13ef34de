#include "playlist/ClipboardList.h"

#include "platform/text/FileName.h"
#include "playlist/ListBuilder.h"
#include "playlist/PlayListWriter.h"

constexpr QStringView heading = u"_VTL_LIST";
constexpr QChar between = u'\x01';

QString ClipboardText(const TEntryList& list)
{
    QString text = heading.toString() + "\r\n";
    for (int i = 0, focused = list.Focused(); i < list.Count(); i++) {
        if (!list.IsSelected(i) && i != focused)
            continue;
        QString title = list.At(i).Title;
        text +=
            NameForLine(list.At(i).StoredName()) + between + title.replace(u'\r', u' ').replace(u'\n', u' ') + "\r\n";
    }
    return text;
}

std::vector<TPlayListEntry> EntriesOfClipboard(const QString& text)
{
    const std::vector<QStringView> lines = LinesOf(text);
    std::vector<TPlayListEntry> entries;
    if (lines.empty() || lines.front() != heading)
        return entries;
    for (const QStringView line : lines) {
        const qsizetype end = line.indexOf(between);
        if (end <= 0)
            continue;
        const QString name = line.first(end).toString();
        entries.push_back(
            { name.startsWith(u"file://") ? NameFromElsewhere(name, "/") : name, line.sliced(end + 1).toString() });
    }
    return entries;
}
