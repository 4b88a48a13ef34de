#include "widgets/Captions.h"

#include "platform/text/FileName.h"

QString Literal(const QString& text)
{
    return ReadableNames(text).replace(u'&', "&&").replace(u'\t', u' ').replace(u'\n', u' ');
}

QString Numbered(int index, const QString& text)
{
    constexpr QStringView keys = u"1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZ";
    return (index < keys.size() ? QStringLiteral("&%1 - ").arg(keys[index]) : QString()) + Literal(text);
}
