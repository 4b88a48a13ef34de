#include "tags/TagText.h"

#include "core/streams/ByteReader.h"
#include "platform/text/CodePage.h"

constexpr qsizetype longestTag = 10'000; // of lyrics

QString TrimmedTag(const QString& text)
{
    qsizetype start = 0, end = text.size();
    while (start < end && text[start].unicode() <= ' ')
        start++;
    while (end > start && text[end - 1].unicode() <= ' ')
        end--;
    return Shortened(text.sliced(start, end - start), longestTag);
}

QString TagText(QByteArrayView bytes) { return TrimmedTag(TextFromBytes(bytes)); }

QString TagTextUtf8(QByteArrayView bytes)
{
    qsizetype whole = bytes.size();
    for (int back = 1; back <= 3 && back <= bytes.size(); back++) {
        const uchar byte = uchar(bytes[bytes.size() - back]);
        const int length = byte >= 0xF0 ? 4 : byte >= 0xE0 ? 3 : byte >= 0xC0 ? 2 : 1;
        if (length > back)
            whole = bytes.size() - back;
        if (byte >= 0xC0 || byte < 0x80)
            break;
    }
    return TrimmedTag(QString::fromUtf8(bytes.first(whole)));
}

QString TagTextUtf16(QByteArrayView bytes, bool bigEndian)
{
    QString text;
    for (TByteReader units(bytes); units.Left() >= 2;) {
        const char16_t unit = bigEndian ? units.ReadBE16() : units.ReadLE16();
        if (unit == 0)
            break;
        if (unit == 0xFFFE)
            bigEndian = !bigEndian;
        else if (unit != 0xFEFF)
            text += QChar(unit);
    }
    if (!text.isEmpty() && text.back().isHighSurrogate())
        text.chop(1);
    return TrimmedTag(text);
}

void AddToTag(QString& text, const QString& another)
{
    if (!text.isEmpty() && !another.isEmpty())
        text += QStringLiteral(", ");
    text = Shortened(text + another, longestTag);
}

int TagNumber(const QString& text, int otherwise)
{
    bool isNumber = false;
    const int number = text.section(u'/', 0, 0).trimmed().toInt(&isNumber);
    return isNumber ? number : otherwise;
}
