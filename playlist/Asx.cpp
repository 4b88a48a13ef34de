// ASX is written by hand more often than by programs: case, quotes, line ends and "&" are taken as they come.
#include "playlist/ListBuilder.h"

#include "platform/text/FileName.h"

#include <QRegularExpression>
#include <QSet>

namespace {

// Only whole entities: a plain "&" in an address stays what it is.
QString WithoutEntities(QStringView text)
{
    static const std::pair<QStringView, QChar> names[] = { { u"amp", u'&' }, { u"lt", u'<' }, { u"gt", u'>' },
        { u"quot", u'"' }, { u"apos", u'\'' } };
    QString plain;
    while (!text.isEmpty()) {
        const qsizetype end = text[0] == u'&' ? text.first(std::min<qsizetype>(text.size(), 12)).indexOf(u';') : -1;
        const QStringView name = end > 0 ? text.sliced(1, end - 1) : QStringView();
        const auto known = std::find_if(std::begin(names), std::end(names),
            [&](const auto& entity) { return name.compare(entity.first, Qt::CaseInsensitive) == 0; });
        uint code = known != std::end(names) ? known->second.unicode() : 0;
        if (name.startsWith(u"#x", Qt::CaseInsensitive))
            code = name.sliced(2).toUInt(nullptr, 16);
        else if (name.startsWith(u'#'))
            code = name.sliced(1).toUInt();
        if (code > 0 && code <= 0x10FFFF) {
            plain += QChar::fromUcs4(code);
            text = text.sliced(end + 1);
        } else {
            plain += text[0];
            text = text.sliced(1);
        }
    }
    return plain;
}

QString TitleText(QStringView text)
{
    text = text.trimmed();
    if (text.size() > 1 && text.startsWith(u'"'))
        text = text.sliced(1);
    if (text.size() > 1 && text.endsWith(u'"'))
        text.chop(1);
    return WithoutEntities(text.trimmed());
}

// The quoted value may run over the end of its line.
QString Address(QStringView tag)
{
    static const QRegularExpression href(
        QStringLiteral("\\shref\\s*=\\s*(\"([^\"]*)|'([^']*)|([^\\s>]*))"), QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = href.match(tag.toString());
    return WithoutEntities((match.captured(2) + match.captured(3) + match.captured(4)).trimmed());
}

// What stands outside all tags: "URL=..." of a shortcut, "Ref1=..." of an old list, or a bare address.
QString PlainAddress(QStringView line)
{
    static const QRegularExpression named(
        QStringLiteral("^(URL|Ref\\d+)\\s*=\\s*(.+)$"), QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression bare(
        QStringLiteral("^(mms[tuh]?|rtsp|https?)://\\S+$"), QRegularExpression::CaseInsensitiveOption);
    if (const auto match = named.match(line.toString()); match.hasMatch())
        return match.captured(2);
    return bare.match(line.toString()).hasMatch() ? line.toString() : QString();
}

// Where the tag that starts here ends: behind its ">", but not one inside quotes.
qsizetype EndOfTag(QStringView text)
{
    QChar quote;
    for (qsizetype i = 1; i < text.size(); i++) {
        if (!quote.isNull())
            quote = text[i] == quote ? QChar() : quote;
        else if (text[i] == u'>')
            return i + 1;
        else if (text[i] == u'"' || text[i] == u'\'')
            quote = text[i];
    }
    return text.size();
}

QString NameOfTag(QStringView tag)
{
    const QStringView name = tag.sliced(1).trimmed();
    const auto end =
        std::find_if(name.begin(), name.end(), [](QChar c) { return c.isSpace() || c == u'>' || c == u'='; });
    return name.first(end - name.begin()).toString().toUpper();
}

} // namespace

void ReadAsx(QStringView text, TListBuilder& list)
{
    QString title;
    size_t entry = SIZE_MAX; // where the current one's addresses start
    QSet<QString> missing;   // marks that don't come any more: nobody looks for them twice
    const auto find = [&](const QString& mark) {
        const qsizetype at = missing.contains(mark) ? -1 : text.indexOf(mark, 0, Qt::CaseInsensitive);
        if (at < 0)
            missing.insert(mark);
        return at;
    };
    while (!text.isEmpty()) {
        const qsizetype open = text.indexOf(u'<');
        for (const QStringView line : LinesOf(text.first(open < 0 ? text.size() : open))) {
            if (list.Add(PlainAddress(line.trimmed()), title))
                title.clear();
        }
        if (open < 0)
            break;
        text = text.sliced(open);

        const qsizetype end =
            text.startsWith(u"<!--") ? std::max<qsizetype>(find(QStringLiteral("-->")), 0) + 3 : EndOfTag(text);
        const QStringView tag = text.first(std::min(end, text.size()));
        const QString name = NameOfTag(tag);
        text = text.sliced(tag.size());

        if (QStringList { "TITLE", "AUTHOR", "COPYRIGHT", "ABSTRACT" }.contains(name)) {
            const qsizetype close = find(QStringLiteral("</") + name);
            if (close < 0)
                continue;
            if (name == u"TITLE") {
                title = TitleText(text.first(close));
                if (entry < list.Entries.size() && list.Entries[entry].Title.isEmpty()) // it may follow its address
                    list.Entries[entry].Title = std::exchange(title, {});
            }
            text = text.sliced(close);
        } else if (name == u"ENTRY") {
            entry = list.Entries.size();
        } else if (name == u"/ENTRY") {
            entry = SIZE_MAX;
        } else if ((name == u"REF" || name == u"ENTRYREF") && list.Add(Address(tag), title)) {
            title.clear();
        }
    }
}
