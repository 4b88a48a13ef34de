#include "platform/filters/StreamTitle.h"

#include "platform/text/CodePage.h"

#include <QRegularExpression>

// Servers write so what their own code page lacks: "&#45432;".
static QString WithPlainCharacters(QString text)
{
    static const QRegularExpression reference("&#(\\d{1,7});");
    for (auto found = reference.match(text); found.hasMatch();
         found = reference.match(text, found.capturedStart() + 1)) {
        const char32_t character = found.captured(1).toUInt();
        text.replace(found.capturedStart(), found.capturedLength(), QString::fromUcs4(&character, 1));
    }
    return text;
}

std::optional<QString> StreamTitleIn(const QByteArray& text)
{
    constexpr QByteArrayView opening = "StreamTitle='", closing = "';";
    const qsizetype at = text.indexOf(opening);
    if (at < 0)
        return {};
    const QByteArray rest = text.sliced(at + opening.size()).split('\0').first();
    const qsizetype end = rest.indexOf(closing);
    const QByteArray title = rest.first(end >= 0 ? end : std::max<qsizetype>(rest.lastIndexOf('\''), 0));
    return WithPlainCharacters(TextFromBytes(title)).trimmed();
}

// Some say "Unspecified name", and nothing by it.
QString StationName(const QByteArray& name, const QByteArray& description)
{
    const bool isNamed = !name.isEmpty() && !name.startsWith("Unspecified");
    const bool isDescribed = !description.startsWith("Unspecified");
    return TextFromBytes(isNamed ? name : isDescribed ? description : QByteArray()).trimmed();
}
