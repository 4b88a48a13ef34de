#include "sources/network/StationTitles.h"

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

QString StreamTitleIn(const QByteArray& text)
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

bool TStationTitles::ReadTitle()
{
    const auto blocks = from.Read(1);
    const auto text = blocks ? from.Read(uint8_t(blocks->front()) * 16) : std::nullopt;
    if (!text)
        return false;
    if (const QString title = StreamTitleIn(*text); !title.isEmpty())
        onTitle(title);
    left = interval;
    return true;
}

size_t TStationTitles::Recv(std::span<char> to)
{
    if (interval <= 0)
        return from.ReadSome(to);
    if (left == 0 && !ReadTitle())
        return 0;
    const size_t got = from.ReadSome(to.first(std::min(to.size(), size_t(left))));
    left -= int64_t(got);
    return got;
}
