/*
 * Finds where the times and texts of a subtitle file stand, as positions in a string that keeps
 * the file's bytes or UTF-16 units one to one. RawOf makes that string, a finder for the format
 * walks it and fills a TFilePlaces, and ClockLike, RawOfText and BytesOf make what can be put back
 * in its place. Captions don't hold times themselves: Start and End are indexes into Times, so its
 * order must stay as the finder made it. Positions belong to the string that was searched, and a
 * replacement of another length moves all that stands behind it.
 */
#include "subtitles/SubtitlePlaces.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/CodePage.h"
#include "subtitles/SubtitleTrack.h"

#include <QRegularExpression>

#include <cmath>

namespace {

// Here an encoding of UTF-16 is named by its byte order mark, not by a word.
bool IsUtf16(const QByteArray& encoding) { return encoding == "\xFF\xFE" || encoding == "\xFE\xFF"; }

// The copy belongs to the matches, so captured views live as long as their match does. Positions
// count from the start of `text`, and callers add where that stands in the file.
QRegularExpressionMatchIterator Matches(const QRegularExpression& expression, QStringView text)
{
    return expression.globalMatch(text.toString());
}

// "-00:01:05,500", "01:05.5"; a fraction of two digits means tenths and hundredths, but in SubRip it counts ms.
int64_t ReadClock(QStringView clock, bool countsMs)
{
    // "-00:01:05,500" gives the fields 0, 1, 5 and 500: the last is taken off as the fraction, the
    // others make 65 s, and the result is -65500. "01:05.5" gives 65500 too, but 65005 if
    // `countsMs`.
    static const QRegularExpression number("\\d+");
    std::vector<int64_t> fields;
    int fractionDigits = 0;
    for (const auto& match : Matches(number, clock)) {
        const qsizetype at = match.capturedStart();
        const bool isFraction =
            at > 0 && (clock.first(at).trimmed().endsWith(u',') || clock.first(at).trimmed().endsWith(u'.'));
        // Set anew by each number, so only the last one can be the fraction.
        fractionDigits = isFraction ? int(match.capturedLength()) : 0;
        // The cap keeps hours, minutes and seconds far inside of 64 bits when they are multiplied
        // below.
        fields.push_back(std::min<int64_t>(match.capturedView().toLongLong(), INT32_MAX));
    }
    int64_t ms = 0;
    if (fractionDigits > 0) {
        ms = countsMs ? fields.back() : std::llrint(double(fields.back()) * std::pow(10.0, 3 - fractionDigits));
        fields.pop_back();
    }
    int64_t seconds = 0;
    for (const int64_t field : fields)
        seconds = seconds * 60 + field;
    // A minus sign anywhere makes the whole clock negative. It can't be read from the first field,
    // as "-00" would lose it.
    return (seconds * 1000 + ms) * (clock.contains(u'-') ? -1 : 1);
}

// ms; in SubRip, a fraction counts them however it is written.
int64_t UnitOfClock(QStringView clock, bool countsMs)
{
    const qsizetype point = std::max(clock.lastIndexOf(u','), clock.lastIndexOf(u'.')),
                    digits = clock.sliced(point + 1).trimmed().size();
    // "01:05" counts 1000 ms, "01:05.5" 100, "01:05.50" 10 and "01:05.500" 1. This is the step to
    // which ClockLike rounds.
    return point < 0 ? 1000 : countsMs || digits > 2 ? 1 : digits == 2 ? 10 : 100;
}

TFileTime TimeAt(const TFileSpot& spot, QStringView written, bool countsMs = false)
{
    // Without a colon it is a plain number of ms, as in "Start=1000", and no clock.
    if (!written.contains(u':'))
        return { spot, written.toLongLong(), 1, false };
    return { spot, ReadClock(written, countsMs), double(UnitOfClock(written, countsMs)) };
}

// At and Size leave out the line break, and Next includes it. What removes a whole line must go up
// to Next, or an empty line stays.
struct TFileLine : TFileSpot {
    qsizetype Next = 0; // behind its end
};

// Only of ASCII: other bytes that look like blanks are halves of letters, or an ellipsis.
TFileSpot Trimmed(QStringView raw, TFileSpot spot)
{
    // The subtraction below needs TrimBlanks to give a view into the same characters. If nothing
    // is left, the spot keeps its start with size 0, so that a text can still be put there.
    const QStringView text = PartOf(raw, spot), trimmed = TrimBlanks(text);
    return trimmed.isEmpty() ? TFileSpot { spot.At, 0 }
                             : TFileSpot { spot.At + (trimmed.data() - text.data()), trimmed.size() };
}

// A text that ends with a line break gives no empty line after it, and an empty text gives no
// lines.
std::vector<TFileLine> LinesOf(QStringView raw)
{
    std::vector<TFileLine> lines;
    // The mark is one unit in UTF-16 but three characters where UTF-8 was read as bytes. Skipping
    // it lets patterns with ^ match in the first line, and keeps it out of the first caption.
    const qsizetype mark = raw.startsWith(u"\uFEFF") ? 1 : raw.startsWith(u"\u00EF\u00BB\u00BF") ? 3 : 0;
    for (qsizetype from = mark; from < raw.size();) {
        const auto end = std::find_if(raw.begin() + from, raw.end(), [](QChar c) { return c == u'\n' || c == u'\r'; });
        const qsizetype to = end - raw.begin();
        // "\r\n" is one break of two characters, a lone "\r" or "\n" has one, and the end of the
        // text has none.
        lines.push_back({ { from, to - from }, to + (raw.sliced(to).startsWith(u"\r\n") ? 2 : to < raw.size()) });
        from = lines.back().Next;
    }
    return lines;
}

} // namespace

QString RawOf(QByteArrayView bytes, const QByteArray& encoding)
{
    if (!IsUtf16(encoding))
        return QString::fromLatin1(bytes);
    // An odd last byte is no whole unit and is left out.
    QString raw(bytes.size() / 2, Qt::Uninitialized);
    const bool isLittle = encoding[0] == '\xFF';
    // QChar takes the low byte first. In little endian that is the byte at 2 * i, in big endian
    // the one behind it.
    for (qsizetype i = 0; i < raw.size(); i++)
        raw[i] = QChar(uchar(bytes[2 * i + !isLittle]), uchar(bytes[2 * i + isLittle]));
    return raw;
}

// The way back from RawOf. Without UTF-16, each character must be below 256, as RawOf and
// RawOfText make them, since toLatin1 can't keep others.
QByteArray BytesOf(QStringView raw, const QByteArray& encoding)
{
    if (!IsUtf16(encoding))
        return raw.toLatin1();
    QByteArray bytes;
    bytes.reserve(raw.size() * 2);
    for (const QChar c : raw) {
        const char units[] = { char(c.cell()), char(c.row()) };
        // The mark's first byte tells the order: FE puts the high byte first, FF the low one.
        bytes += units[encoding[0] == '\xFE'];
        bytes += units[encoding[0] == '\xFF'];
    }
    return bytes;
}

std::optional<QString> RawOfText(const QString& text, const QByteArray& encoding)
{
    if (IsUtf16(encoding))
        return text;
    // Each byte of UTF-8 becomes a character, so "é" has size 2 here. Sizes in the file must be
    // taken from this result and not from `text`.
    if (encoding == "UTF-8" || encoding == "\xEF\xBB\xBF")
        return QString::fromLatin1(text.toUtf8());
    // A letter that the code page lacks doesn't come back the same, and the comparison finds it.
    const QByteArray bytes = BytesInCodePage(text, encoding);
    return TextFromCodePage(bytes, encoding) == text ? std::optional(QString::fromLatin1(bytes)) : std::nullopt;
}

// The way back from RawOfText. `raw` must begin and end between letters, as half of a letter of
// several bytes can't be decoded.
QString TextOfRaw(QStringView raw, const QByteArray& encoding)
{
    if (IsUtf16(encoding))
        return raw.toString();
    const QByteArray bytes = raw.toLatin1();
    return encoding == "UTF-8" || encoding == "\xEF\xBB\xBF" ? QString::fromUtf8(bytes)
                                                             : TextFromCodePage(bytes, encoding);
}

// `old` needs at least one number, and `ms` must not be negative. "00:01:05.5" with 83456 ms: the
// unit is 100, so it is rounded to 83500, the fraction is 5, and 83 s are 1 minute and 23, which
// gives "00:01:23.5".
QString ClockLike(QStringView old, int64_t ms, bool countsMs)
{
    static const QRegularExpression number("\\d+");
    std::vector<TFileSpot> fields;
    for (const auto& match : Matches(number, old))
        fields.push_back({ match.capturedStart(), match.capturedLength() });
    QString clock = old.toString();
    // Fields are replaced from the last to the first, so one that grows doesn't move those still
    // to come. Zeros fill it up to its old width, and a longer number isn't cut.
    const auto put = [&](int64_t value) {
        const TFileSpot field = fields.back();
        fields.pop_back();
        clock.replace(field.At, field.Size, QString::number(value).rightJustified(field.Size, u'0'));
    };
    const QStringView before = old.first(fields.back().At).trimmed();
    if (before.endsWith(u',') || before.endsWith(u'.')) {
        const int64_t unit = UnitOfClock(old, countsMs);
        // Rounded before it is split, so that it carries over: with tenths, 59960 becomes 60000
        // and is written "01:00.0", not "00:59.10".
        ms = (ms + unit / 2) / unit * unit;
        int64_t fraction = ms % 1000 / unit;
        // With more than three digits the unit is still 1 ms, so half a second in four digits must
        // be 5000 and not 0500.
        for (qsizetype i = 3; i < fields.back().Size && !countsMs; i++)
            fraction *= 10;
        put(fraction);
    }
    int64_t rest = ms / 1000;
    while (fields.size() > 1) {
        put(rest % 60);
        rest /= 60;
    }
    // The first field takes all that is left, also above 59: an hour and five minutes in "mm:ss"
    // is "65:00".
    put(rest);
    return clock.remove(u'-');
}

double TFilePlaces::Unit() const
{
    // The finest one, as a file may mix clocks with and without fractions. Without times it is 1.
    const auto finest = std::ranges::min_element(Times, {}, &TFileTime::Unit);
    return finest == Times.end() ? 1 : finest->Unit;
}

QStringView PartOf(QStringView raw, const TFileSpot& spot) { return raw.sliced(spot.At, spot.Size); }

// Works in two passes. The first finds the lines with times and adds one caption for each, so that
// timeLines[k] and Captions[k] belong together; the second shares out the lines between them.
TFilePlaces FindCues(QStringView raw, bool isWebVtt)
{
    TFilePlaces places;
    // Hours may be missing, but a fraction must be there. Blanks may stand around each sign.
    constexpr auto arrowTimes =
        R"((-?\d+(?:\s*:\s*-?\d+){1,2}\s*[.,]\s*\d+)\s*-->\s*(-?\d+(?:\s*:\s*-?\d+){1,2}\s*[.,]\s*\d+))";
    static const QRegularExpression times(arrowTimes), inner(R"(<((?:\d+:)?\d+:\d+\.\d+)>)");
    const std::vector<TFileLine> lines = LinesOf(raw);
    const auto isBlank = [&](size_t line) { return TrimBlanks(PartOf(raw, lines[line])).isEmpty(); };
    const auto isNumber = [&](size_t line) {
        const QStringView text = TrimBlanks(PartOf(raw, lines[line]));
        return !text.isEmpty() && std::ranges::all_of(text, [](QChar c) { return c >= u'0' && c <= u'9'; });
    };
    std::vector<size_t> timeLines;
    for (size_t i = 0; i < lines.size(); i++) {
        const QStringView line = PartOf(raw, lines[i]);
        const auto match = line.contains(u"-->") ? times.match(line.toString()) : QRegularExpressionMatch();
        if (match.hasMatch()) {
            for (const int group : { 1, 2 })
                places.Times.push_back(TimeAt({ lines[i].At + match.capturedStart(group), match.capturedLength(group) },
                    match.capturedView(group), true));
            timeLines.push_back(i);
            const qsizetype behind = match.capturedEnd();
            places.Captions.push_back({ .Settings = { lines[i].At + behind, line.size() - behind },
                .Start = int(places.Times.size()) - 2,
                .End = int(places.Times.size()) - 1,
                .Number = int(i) + 1 });
        } else if (isWebVtt && line.contains(u'<')) {
            for (const auto& part : Matches(inner, line))
                places.Times.push_back(TimeAt(
                    { lines[i].At + part.capturedStart(1), part.capturedLength(1) }, part.capturedView(1), true));
        }
    }
    for (size_t k = 0; k < timeLines.size(); k++) {
        TFileCaption& caption = places.Captions[k];
        const size_t next = k + 1 < timeLines.size() ? timeLines[k + 1] : lines.size();
        size_t first = timeLines[k] + 1, end = next;
        const auto dropBlank = [&] {
            while (end > first && isBlank(end - 1))
                end--;
        };
        // A first line that has only blanks is passed over, but an empty one ends the cue at once
        // and leaves its text empty.
        if (isWebVtt) {
            while (first < next && lines[first].Size > 0 && isBlank(first))
                first++;
            for (end = first; end < next && !isBlank(end); end++) { }
        } else {
            // With "Hello", "", "2" and then the next times, the "2" is dropped first and the
            // blank line after it, so that "Hello" is left. Blank lines within the text stay part
            // of it.
            dropBlank();
            // Only if another cue follows. At the end of the file a line with a number is text.
            if (next < lines.size() && end > first && isNumber(end - 1))
                end--;
            dropBlank();
        }
        const qsizetype from = first < lines.size() ? lines[first].At : raw.size();
        caption.Text = { from, end > first ? lines[end - 1].At + lines[end - 1].Size - from : 0 };
        // The line above goes with the caption: in SubRip if it is a number, in WebVTT if it isn't
        // blank, as a name may be any text.
        const size_t top = timeLines[k] > 0 && (isWebVtt ? !isBlank(timeLines[k] - 1) : isNumber(timeLines[k] - 1))
            ? timeLines[k] - 1
            : timeLines[k];
        while (isWebVtt && end < next && isBlank(end)) // a note may follow
            end++;
        // In SubRip it goes to the end of the file for now, and the next caption cuts it below
        // where its own number or times begin.
        const qsizetype behind = isWebVtt && end < lines.size() ? lines[end].At : raw.size();
        caption.Whole = { lines[top].At, behind - lines[top].At };
        if (k > 0) {
            TFileSpot& before = places.Captions[k - 1].Whole;
            before.Size = std::min(before.Size, caption.Whole.At - before.At);
        }
    }
    return places;
}

TFilePlaces FindSyncs(QStringView raw)
{
    TFilePlaces places;
    constexpr auto blind = QRegularExpression::CaseInsensitiveOption;
    // The lookahead keeps longer names out, so that "<PRE>" isn't taken for "<P". A tag that lacks
    // its ">" ends before the next "<".
    static const QRegularExpression tags(R"(<(SYNC|TIME|SUBTITLE|P|/BODY|/SAMI)(?=[\s/>])([^<>]*)>?)", blind),
        times(R"(\b(START|BEGIN|END|STOP)\s*=\s*["']?\s*(-?\d+(?:[:.]\d+)*))", blind),
        className(R"(\bCLASS\s*=\s*["']?([^\s"'>]+))", blind);
    // Indexes into Times, or -1. They hold for all paragraphs until the next tag with times.
    int start = -1, end = -1;
    bool isOpen = false;
    QString lastClass;
    const auto close = [&](qsizetype at) {
        if (!isOpen)
            return;
        TFileCaption& caption = places.Captions.back();
        // Comments at the end are taken off one by one: of "Hi <!-- a --><!-- b -->" only "Hi" is
        // left.
        for (QStringView text; (text = TrimBlanks(raw.sliced(caption.Text.At, at - caption.Text.At))).endsWith(u"-->")
             && text.contains(u"<!--");)
            at = raw.lastIndexOf(u"<!--", at - 1);                                      // it is no part of the caption
        // In "<SYNC Start=1000><P Class=KRCC>A<P Class=ENCC>B", the first caption begins with the
        // SYNC tag, so its Own is just "A". The second begins at its own P tag, and its Own has
        // that tag too.
        const bool hasTime = places.Times[size_t(caption.Start)].At > caption.Whole.At; // which stays for the others
        const qsizetype own = hasTime ? caption.Text.At : caption.Whole.At;
        caption.Own = { own, at - own };
        caption.Whole.Size = at - caption.Whole.At;
        caption.Text = Trimmed(raw, { caption.Text.At, at - caption.Text.At });
        isOpen = false;
    };
    // The numbers that the loader gives them.
    qsizetype counted = 0;
    int above = 1, brackets = 0, captions = 0;
    const auto numberAt = [&](qsizetype at) {
        for (; counted < at; counted++) {
            if (raw[counted] == u'\n' || raw[counted] == u'\r') {
                above += std::exchange(brackets, 0);
                captions = 0;
            }
            brackets += raw[counted] == u'<';
        }
        return above + captions++;
    };
    for (const auto& tag : Matches(tags, raw)) {
        const QStringView name = tag.capturedView(1);
        const qsizetype at = tag.capturedStart(), behind = tag.capturedEnd();
        if (name.startsWith(u'/')) {
            close(at);
            continue;
        }
        // Must be asked for each opening tag, even one that gives no caption, or the numbers
        // behind it in the same line would differ.
        const int number = numberAt(at);
        const bool isParagraph = name.compare(u"P", Qt::CaseInsensitive) == 0;
        if (!isParagraph) {
            close(at);
            start = end = -1;
            for (const auto& match : Matches(times, tag.capturedView(2))) {
                const QString attribute = match.captured(1).toUpper();
                (attribute == u"END" || attribute == u"STOP" ? end : start) = int(places.Times.size());
                places.Times.push_back(TimeAt(
                    { tag.capturedStart(2) + match.capturedStart(2), match.capturedLength(2) }, match.capturedView(2)));
            }
        } else if (const auto match = className.match(tag.captured(2)); match.hasMatch()) {
            // Kept from paragraph to paragraph: one without a class belongs to that of the last
            // one that had it.
            lastClass = match.captured(1).toUpper();
        }
        // Nothing is a caption before the first start time, or after a tag that has none.
        if (start < 0)
            continue;
        const qsizetype text = isOpen ? places.Captions.back().Text.At : at;
        // A P tag right behind its SYNC tag goes on with the caption that is open. Only when words
        // stand between does it begin another one.
        if (!isParagraph || !isOpen || !TrimBlanks(raw.sliced(text, at - text)).isEmpty()) {
            close(at);
            places.Captions.push_back({ .Whole = { at, 0 }, .Start = start, .End = end });
            isOpen = true;
        }
        TFileCaption& caption = places.Captions.back();
        caption.Text.At = behind;
        caption.Class = lastClass;
        caption.Number = number;
    }
    close(raw.size());
    return places;
}

TFilePlaces FindFrames(QStringView raw, double rate)
{
    TFilePlaces places;
    static const QRegularExpression ownRate(R"(^\{1\}\{1\}(\d+(?:[.,]\d+)?))"),
        entry(R"(^\s*(?:\{(\d+)\}\{(\d*)\}|\[(\d+)\]\[(\d*)\])(.*)$)");
    const std::vector<TFileLine> lines = LinesOf(raw);
    for (size_t i = 0; i < lines.size(); i++) {
        const TFileLine& line = lines[i];
        const QString text = PartOf(raw, line).toString();
        // Only the first line can say the rate, as "{1}{1}23.976" does. It becomes neither a time
        // nor a caption, so it stays as it is.
        if (const double own = ownRate.match(text).captured(1).replace(u',', u'.').toDouble(); i == 0 && own >= 1) {
            rate = own;
            continue;
        }
        const auto match = entry.match(text);
        if (!match.hasMatch())
            continue;
        // Braces fill the groups 1 and 2, brackets 3 and 4, and the text is always 5.
        const int first = match.capturedLength(1) > 0 ? 1 : 3;
        // At a rate of 24, "{48}" is 2000 ms. A rate below 1 counts as 25. "[10]" is 1000 ms at
        // any rate.
        const double unit = first == 1 ? 1000 / (rate >= 1 ? rate : 25) : 100;
        TFileCaption caption { .Whole = { line.At, line.Next - line.At },
            .Text = { line.At + match.capturedStart(5), match.capturedLength(5) },
            .Number = int(i) + 1 };
        // The end may be empty, as in "{24}{}text", and then End stays -1.
        for (const int group : { first, first + 1 }) {
            if (match.capturedLength(group) == 0)
                continue;
            (group == first ? caption.Start : caption.End) = int(places.Times.size());
            places.Times.push_back({ { line.At + match.capturedStart(group), match.capturedLength(group) },
                std::llrint(match.capturedView(group).toDouble() * unit), unit, false });
        }
        places.Captions.push_back(caption);
    }
    return places;
}

// Rows that begin at the same time are read as one line, but for empty ones and one that says the same again.
TFilePlaces FindLyrics(QStringView raw)
{
    static const QRegularExpression time(R"([\[<](\d+:\d+(?:\.\d+)?)[\]>])");
    // What is known of one start time: the number of its line, how many different rows with words
    // it has, and the first of them as a view into `raw`.
    struct TRows {
        int Number = 0, Count = 0;
        QStringView First {};
    };
    QHash<int64_t, TRows> rowsAt;
    TFilePlaces places;
    int above = 1; // as the reader counts
    for (const TFileLine& line : LinesOf(raw)) {
        const QStringView row = PartOf(raw, line);
        const size_t first = places.Times.size();
        size_t starts = first; // those before its words
        qsizetype text = 0;
        for (const auto& match : Matches(time, row)) {
            const qsizetype at = match.capturedStart();
            // Only times in square brackets with nothing but blanks before them start the row. In
            // "[00:01.00]one <00:02.00>two" the second stands among the words, so the row gives
            // two times but no caption.
            if (starts == places.Times.size() && row[at] == u'[' && TrimBlanks(row.sliced(text, at - text)).isEmpty()) {
                starts++;
                text = match.capturedEnd();
            }
            places.Times.push_back(
                TimeAt({ line.At + match.capturedStart(1), match.capturedLength(1) }, match.capturedView(1)));
        }
        const TFileSpot words = Trimmed(raw, { line.At + text, line.Size - text });
        for (size_t i = first; i < starts; i++) {
            TRows& rows = rowsAt[places.Times[i].Ms];
            if (rows.Number == 0)
                rows.Number = above + int(i - first);
            // A second row with the same words is no row of its own. It gets Row 0, like the one
            // that it repeats.
            const bool isAgain = rows.Count == 1 && PartOf(raw, words) == rows.First;
            if (rows.Count == 0)
                rows.First = PartOf(raw, words);
            const int number = isAgain ? 0 : rows.Count;
            rows.Count += words.Size > 0 && !isAgain;
            if (starts == places.Times.size())
                places.Captions.push_back({ .Whole = { line.At, line.Next - line.At },
                    .Text = words,
                    .Start = int(i),
                    .Number = rows.Number,
                    .Row = number,
                    .Own = { places.Times[i].At - 1, places.Times[i].Size + 2 } });
        }
        // The count goes on by the colons of the row, also those in its words. After
        // "[00:01.00][00:05.00]Hi" the next row begins at 3.
        above += int(row.count(u':'));
    }
    // Needs a second pass, as only now it is known how many rows each time has. An empty row
    // beside one with words isn't read, so its number is 0.
    for (TFileCaption& caption : places.Captions) {
        const TRows& rows = rowsAt[places.Times[size_t(caption.Start)].Ms];
        caption.IsLastRow = caption.Row + 1 >= rows.Count;
        if (caption.Text.Size == 0 && rows.Count > 0)
            caption.Number = 0;
    }
    return places;
}

// Each line is matched by itself, so ^ and $ in the pattern mean the line. Where nothing matches,
// lastCapturedIndex is -1 and the loop doesn't run.
TFilePlaces FindTimes(QStringView raw, const QRegularExpression& lineWithTimes)
{
    TFilePlaces places;
    for (const TFileLine& line : LinesOf(raw)) {
        const auto match = lineWithTimes.match(PartOf(raw, line).toString());
        for (int group = 1; group <= match.lastCapturedIndex(); group++)
            places.Times.push_back(TimeAt(
                { line.At + match.capturedStart(group), match.capturedLength(group) }, match.capturedView(group)));
    }
    return places;
}
