#include "tags/TagText.h"

#include "core/streams/ByteReader.h"
#include "platform/text/CodePage.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace {

constexpr qsizetype longestTag = 10'000; // of lyrics

// The letters of two bytes in a text, or nothing where other bytes stand between them. The last may be cut.
template <class IsLetter> std::optional<std::vector<std::pair<uchar, uchar>>> Pairs(QByteArrayView bytes, IsLetter is)
{
    std::vector<std::pair<uchar, uchar>> pairs;
    for (qsizetype i = 0; i < bytes.size(); i++) {
        const uchar lead = uchar(bytes[i]);
        if (lead < 0x80)
            continue;
        if (++i == bytes.size())
            break;
        pairs.emplace_back(lead, uchar(bytes[i]));
        if (!is(lead, pairs.back().second))
            return {};
    }
    return pairs;
}

// Words with kana, which begin with 0x82 and 0x83. In Western text these are signs, and no letter follows in this way.
bool IsJapanese(QByteArrayView bytes)
{
    const auto pairs = Pairs(bytes, [](uchar lead, uchar trail) {
        return (lead < 0xA0 || (lead >= 0xE0 && lead <= 0xFC)) && trail >= 0x40 && trail != 0x7F && trail <= 0xFC;
    });
    const auto isKana = [](const auto& pair) {
        return (pair.first == 0x82 && pair.second >= 0x9F) || (pair.first == 0x83 && pair.second <= 0x96);
    };
    return pairs && pairs->size() > 2 && std::ranges::any_of(*pairs, isKana);
}

// Words of Hangul alone. Read as Western text, they have signs such as "³" and "¶" among their letters.
bool IsKorean(QByteArrayView bytes)
{
    const auto pairs = Pairs(
        bytes, [](uchar lead, uchar trail) { return lead >= 0xB0 && lead <= 0xC8 && trail >= 0xA1 && trail <= 0xFE; });
    const auto isSign = [](uchar byte) {
        return QByteArrayView("\xB1\xB2\xB3\xB5\xB6\xB8\xB9\xBC\xBD\xBE").contains(char(byte));
    };
    return pairs && pairs->size() > 1
        && std::ranges::any_of(*pairs, [&](const auto& pair) { return isSign(pair.first) || isSign(pair.second); });
}

// Of UTF-8.
QByteArrayView WithoutCutLetter(QByteArrayView bytes)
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
    return bytes.first(whole);
}

// Old tags have 30 bytes for a title, or 28 for a comment: ten letters of Hindi or Tamil, and often a piece of another.
// Short words of other code pages may look the same, such as Ukrainian ones.
bool IsCutUtf8(QByteArrayView bytes)
{
    if (bytes.size() != 30 && bytes.size() != 28)
        return false;
    const QByteArrayView whole = WithoutCutLetter(bytes);
    const bool hasLetters = std::ranges::any_of(whole, [](char byte) { return uchar(byte) >= 0x80; });
    return whole.size() < bytes.size() && hasLetters && IsUtf8(whole);
}

} // namespace

QString TrimmedTag(const QString& text)
{
    qsizetype start = 0, end = text.size();
    while (start < end && text[start].unicode() <= ' ')
        start++;
    while (end > start && text[end - 1].unicode() <= ' ')
        end--;
    return Shortened(text.sliced(start, end - start), longestTag);
}

// Songs come from everywhere, and their titles are in the code page of where these were written.
QString TagText(QByteArrayView bytes)
{
    while (!bytes.isEmpty() && uchar(bytes.back()) <= ' ')
        bytes.chop(1);
    if (IsCutUtf8(bytes))
        return TagTextUtf8(bytes);
    if (ProcessCodePage() == "CP1252" && !IsUtf8(bytes)) {
        if (IsJapanese(bytes))
            return TrimmedTag(TextFromCodePage(bytes, "CP932"));
        if (IsKorean(bytes))
            return TrimmedTag(TextFromCodePage(bytes, "CP949"));
    }
    return TrimmedTag(TextFromBytes(bytes));
}

QString TagTextUtf8(QByteArrayView bytes) { return TrimmedTag(QString::fromUtf8(WithoutCutLetter(bytes))); }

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
