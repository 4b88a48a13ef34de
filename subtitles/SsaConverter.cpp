// SSA and ASS: https://web.archive.org/web/2011/http://moodub.free.fr/video/ass-specs.doc
#include "subtitles/Converters.h"

#include "core/texts/TextRoutines.h"
#include "subtitles/SamiWriter.h"

#include <QRegularExpression>

#include <cmath>
#include <optional>

namespace {

// "\c&H0000FF&" is red; an unreadable value is none.
QString ColorTag(QStringView code)
{
    const qsizetype start = code.indexOf(u'&');
    if (start < 0)
        return {};
    const QStringView digits = code.mid(start + 2);
    const qsizetype end = digits.indexOf(u'&');
    bool ok = false;
    const uint bgr = (end < 0 ? digits : digits.first(end)).toUInt(&ok, 16);
    if (!ok || bgr == 1)
        return {};
    // The value holds blue in its high byte and red in its low one, so the bytes are turned round:
    // "&H0080FF&" is read as 0x0080FF and becomes "#FF8000". A fourth byte above them is masked
    // away.
    return QString::asprintf("<font color=#%.2X%.2X%.2X>", bgr & 255, bgr >> 8 & 255, bgr >> 16 & 255);
}

// "\an8" stands at the top, and so does "\a6" in older scripts.
QString PlaceTag(QStringView block)
{
    if (!block.contains(u"\\a"))
        return {};
    static const QRegularExpression code("\\\\a(n?)(\\d+)");
    const auto match = code.match(block.toString());
    const int number = match.captured(2).toInt();
    // With "n" the number is the place itself. Without it the low two bits give the column, and 4
    // or 8 picks the row: 6 is 2 + 6 = 8, 10 is 2 + 3 = 5. No match leaves 0, which the range
    // check refuses.
    const int place = match.capturedLength(1) ? number : (number & 3) + (number & 4 ? 6 : number & 8 ? 3 : 0);
    return place >= 1 && place <= 9 ? QString("<an %1>").arg(place) : QString();
}

// What stands in "{}". Beside the line's place, only its first code counts.
QString TagOfOverride(QStringView block)
{
    static constexpr struct {
        QStringView Code;
        const char* Tag;
    } styles[] = { { u"\\b0", "</b>" }, { u"\\b1", "<b>" }, { u"\\i0", "</i>" }, { u"\\i1", "<i>" },
        { u"\\u0", "</u>" }, { u"\\u1", "<u>" } };
    for (const auto& [code, tag] : styles) {
        if (block.startsWith(code))
            return tag;
    }
    // PlaceTag deals with the alignment, so the code after it counts as the first: "\an8\i1" is
    // cut at 4 and gives the italic tag. At least two characters go each time, so the recursion
    // ends.
    if (block.startsWith(u"\\a"))
        return TagOfOverride(block.sliced(std::max<qsizetype>(2, block.indexOf(u'\\', 1))));
    if (block.startsWith(u"\\fn"))
        return QString("<font face=\"%1\">").arg(block.sliced(3));
    for (const QStringView code : { u"\\c", u"\\1c", u"\\2c", u"\\3c", u"\\4c" }) {
        if (block.startsWith(code))
            return ColorTag(block);
    }
    return {};
}

// From "\p1" to "\p0" the text is the path of a shape. Nothing: the block has neither.
std::optional<bool> DrawsAfter(QStringView block)
{
    std::optional<bool> draws;
    // The last code wins: "\p1\p0" gives false. "\pos(" is passed over because no digit follows,
    // and the bound keeps block[at] valid when "\p" ends the block.
    for (qsizetype at = 0; (at = block.indexOf(u"\\p", at)) >= 0 && (at += 2) < block.size();) {
        if (block[at].isDigit())
            draws = block[at] != u'0';
    }
    return draws;
}

struct TEvent {
    int64_t Start = -1000; // ms
    int64_t End = -1000;
    QString Text;

    bool operator==(const TEvent&) const = default;
};

// "Dialogue: 0,0:00:01.50,0:00:03.00,Default,,0,0,0,,Hello", in SSA "Dialogue: Marked=0,...". The text may be empty.
std::optional<TEvent> ReadDialogue(QStringView line)
{
    int h1 = 0, m1 = 0, h2 = 0, m2 = 0;
    double s1 = 0, s2 = 0;
    QString text;
    const auto skip = nullptr;
    int fields = WideScanf(line, u"Dialogue:%s=%d,%d:%d:%f,%d:%d:%f,%s,%s,%d,%d,%d,%s,%s",
        { skip, skip, &h1, &m1, &s1, &h2, &m2, &s2, skip, skip, skip, skip, skip, skip, &text });
    // The SSA form has 15 fields and the ASS form 14, so 1 is added to hold both against the same
    // limit. It lets only the last field, the text, be absent.
    if (fields < 14) {
        fields = 1
            + WideScanf(line, u"Dialogue:%d,%d:%d:%f,%d:%d:%f,%s,%s,%d,%d,%d,%s,%s",
                { skip, &h1, &m1, &s1, &h2, &m2, &s2, skip, skip, skip, skip, skip, skip, &text });
    }
    if (fields < 14)
        return {};
    // In both forms the first comma follows the layer or "Marked=0", so parts 1 and 2 are the
    // times as written, in which SignedClockMs looks for the minus.
    const auto written = line.split(u',');
    const auto ms = [](double seconds) { return std::llrint(std::min(std::abs(seconds), 1e9) * 1000); };
    // Seconds are passed as rounded ms: "0:00:01.50" gives 1500. "0:00:03.00" ends at 2999, so the
    // blank that AddCaption writes there comes before a caption that begins at 3000.
    return TEvent { SignedClockMs(written[1], h1, m1, 0, ms(s1)), SignedClockMs(written[2], h2, m2, 0, ms(s2)) - 1,
        text };
}

// An event of a stream inside the media: "Embded:", its times in ms, and the stream's own fields.
std::optional<TEvent> ReadEmbedded(QStringView line, int version)
{
    int start = 0, end = 0;
    QString text;
    const auto skip = nullptr;
    // Version 2 has one more field before the text. The text must be read here too, while
    // ReadDialogue does without it.
    const bool complete = version == 2
        ? WideScanf(line, u"Embded:%d,%d,%s,%s,%s,%s,%s,%s,%s,%s,%s,%s",
              { &start, &end, skip, skip, skip, skip, skip, skip, skip, skip, skip, &text })
            == 12
        : WideScanf(line, u"Embded:%d,%d,%s,%s,%s,%s,%s,%s,%s,%s,%s",
              { &start, &end, skip, skip, skip, skip, skip, skip, skip, skip, &text })
            == 11;
    return complete ? std::optional(TEvent { start, end, text }) : std::nullopt;
}

} // namespace

QString ConvertSsaOverrides(QStringView text, TOverrides how)
{
    QString converted;
    converted.reserve(text.size());
    bool isDrawing = false;
    const qsizetype lastBrace = text.lastIndexOf(u'}');
    // The slices below share one buffer, so addresses can be compared: a "{" past the last "}" is
    // plain text and starts no search.
    const QChar* const blocksEnd = text.data() + std::max<qsizetype>(lastBrace, 0);
    while (!text.isEmpty()) {
        const QChar next = text.size() > 1 ? text[1] : QChar();
        const qsizetype blockEnd = text[0] == u'{' && text.data() < blocksEnd ? text.indexOf(u'}') : -1;
        if (text[0] == u'\\' && next == u'h') {
            converted += QChar::Nbsp;
            text = text.sliced(2);
        } else if (text[0] == u'\\' && (next == u'n' || next == u'N')) {
            converted += "<br>";
            text = text.sliced(2);
        } else if (blockEnd > 0) {
            // A block without such a code leaves the state as it was. Of "{\p1}m 0 0 l 9 9{\p0}Hi"
            // only "Hi" is kept.
            isDrawing = DrawsAfter(text.first(blockEnd)).value_or(isDrawing);
            if (how == TOverrides::ToTags)
                converted += PlaceTag(text.first(blockEnd)) + TagOfOverride(text.sliced(1, blockEnd - 1));
            text = text.sliced(blockEnd + 1);
        } else {
            if (!isDrawing)
                converted += text[0];
            text = text.sliced(1);
        }
    }
    return converted;
}

TSamiLines ConvertSsaToSami(TTextLines source, const QString& className, int streamVersion)
{
    TSamiWriter sami(className);
    TEvent previous;
    bool isScript = false;
    // Unless the header or a caption turns up in the first 102 lines, the rest isn't read.
    for (size_t i = 0; i < source.size() && (isScript || i <= 101 || !sami.Lines.isEmpty()); i++) {
        const QStringView line = source[i];
        isScript = isScript || line.startsWith(u"[Script Info]", Qt::CaseInsensitive);
        const auto event = line.contains(u"Dialogue:") ? ReadDialogue(line)
            : line.contains(u"Embded:")                ? ReadEmbedded(line, streamVersion)
                                                       : std::nullopt;
        if (!event)
            continue;
        // A caption in several layers is one caption.
        const TEvent plain { event->Start, event->End, ConvertSsaOverrides(event->Text, TOverrides::Strip) };
        // An event of nothing but codes or shapes is dropped, while one that was empty from the
        // start is kept. Dropped events don't touch `previous`, so two equal layers with a shape
        // between them still merge.
        if (plain == previous || (plain.Text.isEmpty() && !event->Text.isEmpty()))
            continue;
        previous = plain;
        // Brackets are escaped first, because the conversion adds tags of its own that must stay.
        // Lines count from 1, as 0 means no caption.
        sami.AddCaption(event->Start, event->End, ConvertSsaOverrides(EscapeBrackets(event->Text)), i + 1);
    }
    return sami.Lines;
}
