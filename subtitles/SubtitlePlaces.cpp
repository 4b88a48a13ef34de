#include "subtitles/SubtitlePlaces.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/CodePage.h"
#include "subtitles/SubtitleTrack.h"

#include <QRegularExpression>

#include <cmath>

namespace {

bool IsUtf16(const QByteArray& encoding) { return encoding == "\xFF\xFE" || encoding == "\xFE\xFF"; }

QRegularExpressionMatchIterator Matches(const QRegularExpression& expression, QStringView text)
{
    return expression.globalMatch(text.toString());
}

// "-00:01:05,500", "01:05.5"; a fraction of two digits means tenths and hundredths, but in SubRip it counts ms.
int64_t ReadClock(QStringView clock, bool countsMs)
{
    static const QRegularExpression number("\\d+");
    std::vector<int64_t> fields;
    int fractionDigits = 0;
    for (const auto& match : Matches(number, clock)) {
        const qsizetype at = match.capturedStart();
        const bool isFraction =
            at > 0 && (clock.first(at).trimmed().endsWith(u',') || clock.first(at).trimmed().endsWith(u'.'));
        fractionDigits = isFraction ? int(match.capturedLength()) : 0;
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
    return (seconds * 1000 + ms) * (clock.contains(u'-') ? -1 : 1);
}

struct TFileLine : TFileSpot {
    qsizetype Next = 0; // behind its end
};

// Only of ASCII: other bytes that look like blanks are halves of letters, or an ellipsis.
TFileSpot Trimmed(QStringView raw, TFileSpot spot)
{
    const QStringView text = PartOf(raw, spot), trimmed = TrimBlanks(text);
    return trimmed.isEmpty() ? TFileSpot { spot.At, 0 }
                             : TFileSpot { spot.At + (trimmed.data() - text.data()), trimmed.size() };
}

std::vector<TFileLine> LinesOf(QStringView raw)
{
    std::vector<TFileLine> lines;
    const qsizetype mark = raw.startsWith(u"\uFEFF") ? 1 : raw.startsWith(u"\u00EF\u00BB\u00BF") ? 3 : 0;
    for (qsizetype from = mark; from < raw.size();) {
        const auto end = std::find_if(raw.begin() + from, raw.end(), [](QChar c) { return c == u'\n' || c == u'\r'; });
        const qsizetype to = end - raw.begin();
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
    QString raw(bytes.size() / 2, Qt::Uninitialized);
    const bool isLittle = encoding[0] == '\xFF';
    for (qsizetype i = 0; i < raw.size(); i++)
        raw[i] = QChar(uchar(bytes[2 * i + !isLittle]), uchar(bytes[2 * i + isLittle]));
    return raw;
}

QByteArray BytesOf(QStringView raw, const QByteArray& encoding)
{
    if (!IsUtf16(encoding))
        return raw.toLatin1();
    QByteArray bytes;
    bytes.reserve(raw.size() * 2);
    for (const QChar c : raw) {
        const char units[] = { char(c.cell()), char(c.row()) };
        bytes += units[encoding[0] == '\xFE'];
        bytes += units[encoding[0] == '\xFF'];
    }
    return bytes;
}

std::optional<QString> RawOfText(const QString& text, const QByteArray& encoding)
{
    if (IsUtf16(encoding))
        return text;
    if (encoding == "UTF-8" || encoding == "\xEF\xBB\xBF")
        return QString::fromLatin1(text.toUtf8());
    const QByteArray bytes = BytesInCodePage(text, encoding);
    return TextFromCodePage(bytes, encoding) == text ? std::optional(QString::fromLatin1(bytes)) : std::nullopt;
}

QString TextOfRaw(QStringView raw, const QByteArray& encoding)
{
    if (IsUtf16(encoding))
        return raw.toString();
    const QByteArray bytes = raw.toLatin1();
    return encoding == "UTF-8" || encoding == "\xEF\xBB\xBF" ? QString::fromUtf8(bytes)
                                                             : TextFromCodePage(bytes, encoding);
}

QString ClockLike(QStringView old, int64_t ms, bool countsMs)
{
    static const QRegularExpression number("\\d+");
    std::vector<TFileSpot> fields;
    for (const auto& match : Matches(number, old))
        fields.push_back({ match.capturedStart(), match.capturedLength() });
    QString clock = old.toString();
    const auto put = [&](int64_t value) {
        const TFileSpot field = fields.back();
        fields.pop_back();
        clock.replace(field.At, field.Size, QString::number(value).rightJustified(field.Size, u'0'));
    };
    const QStringView before = old.first(fields.back().At).trimmed();
    if (before.endsWith(u',') || before.endsWith(u'.')) {
        const qsizetype digits = fields.back().Size;
        const auto unit = int64_t(digits >= 3 || countsMs ? 1 : std::pow(10, 3 - digits));
        ms = (ms + unit / 2) / unit * unit;
        int64_t fraction = ms % 1000 / unit;
        for (qsizetype i = 3; i < digits && !countsMs; i++)
            fraction *= 10;
        put(fraction);
    }
    int64_t rest = ms / 1000;
    while (fields.size() > 1) {
        put(rest % 60);
        rest /= 60;
    }
    put(rest);
    return clock.remove(u'-');
}

QStringView PartOf(QStringView raw, const TFileSpot& spot) { return raw.sliced(spot.At, spot.Size); }

TFilePlaces FindCues(QStringView raw, bool isWebVtt)
{
    TFilePlaces places;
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
            const int caption = int(timeLines.size());
            for (const int group : { 1, 2 })
                places.Times.push_back({ { lines[i].At + match.capturedStart(group), match.capturedLength(group) },
                    ReadClock(match.capturedView(group), true), 0, caption, group == 2 });
            timeLines.push_back(i);
            places.Captions.push_back({ .Start = int(places.Times.size()) - 2, .End = int(places.Times.size()) - 1 });
        } else if (isWebVtt && line.contains(u'<')) {
            for (const auto& part : Matches(inner, line))
                places.Times.push_back({ { lines[i].At + part.capturedStart(1), part.capturedLength(1) },
                    ReadClock(part.capturedView(1), true) });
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
        if (isWebVtt) {
            while (first < next && lines[first].Size > 0 && isBlank(first))
                first++;
            for (end = first; end < next && !isBlank(end); end++) { }
        } else {
            dropBlank();
            if (next < lines.size() && end > first && isNumber(end - 1))
                end--;
            dropBlank();
        }
        const qsizetype from = first < lines.size() ? lines[first].At : raw.size();
        caption.Text = { from, end > first ? lines[end - 1].At + lines[end - 1].Size - from : 0 };
        const size_t top = timeLines[k] > 0 && (isWebVtt ? !isBlank(timeLines[k] - 1) : isNumber(timeLines[k] - 1))
            ? timeLines[k] - 1
            : timeLines[k];
        while (isWebVtt && end < next && isBlank(end)) // a note may follow
            end++;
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
    static const QRegularExpression tags(R"(<(SYNC|TIME|SUBTITLE|P|/BODY|/SAMI)\b([^<>]*)>?)", blind),
        times(R"(\b(START|BEGIN|END|STOP)\s*=\s*["']?\s*(-?\d+(?:[:.]\d+)*))", blind),
        className(R"(\bCLASS\s*=\s*["']?([^\s"'>]+))", blind);
    int start = -1, end = -1, ofSync = 0;
    bool isOpen = false;
    QString lastClass;
    const auto close = [&](qsizetype at) {
        if (!isOpen)
            return;
        TFileCaption& caption = places.Captions.back();
        for (QStringView text; (text = TrimBlanks(raw.sliced(caption.Text.At, at - caption.Text.At))).endsWith(u"-->")
             && text.contains(u"<!--");)
            at = raw.lastIndexOf(u"<!--", at - 1); // it is no part of the caption
        caption.Whole.Size = at - caption.Whole.At;
        caption.Text = Trimmed(raw, { caption.Text.At, at - caption.Text.At });
        isOpen = false;
    };
    const auto open = [&](qsizetype whole, qsizetype text) {
        places.Captions.push_back({ { whole, 0 }, { text, 0 }, start, end, lastClass });
        isOpen = true;
        ofSync++;
    };
    for (const auto& tag : Matches(tags, raw)) {
        const QStringView name = tag.capturedView(1);
        const qsizetype at = tag.capturedStart(), behind = tag.capturedEnd();
        if (name.startsWith(u'/')) {
            close(at);
        } else if (name.compare(u"P", Qt::CaseInsensitive) != 0) {
            close(at);
            start = end = -1;
            ofSync = 0;
            const size_t first = places.Times.size();
            for (const auto& match : Matches(times, tag.capturedView(2))) {
                const QStringView written = match.capturedView(2);
                const QString attribute = match.captured(1).toUpper();
                const bool isClock = written.contains(u':'), isEnd = attribute == u"END" || attribute == u"STOP";
                (isEnd ? end : start) = int(places.Times.size());
                places.Times.push_back({ { tag.capturedStart(2) + match.capturedStart(2), written.size() },
                    isClock ? ReadClock(written, false) : written.toLongLong(), isClock ? 0.0 : 1.0,
                    int(places.Captions.size()), isEnd });
            }
            if (start >= 0)
                open(at, behind);
            for (size_t i = first; start < 0 && i < places.Times.size(); i++)
                places.Times[i].Caption = -1; // none begins here
        } else if (start >= 0) {
            if (const auto match = className.match(tag.captured(2)); match.hasMatch())
                lastClass = match.captured(1).toUpper();
            if (isOpen && ofSync == 1
                && TrimBlanks(raw.sliced(places.Captions.back().Text.At, at - places.Captions.back().Text.At))
                       .isEmpty()) {
                places.Captions.back().Text.At = behind;
                places.Captions.back().Class = lastClass;
                continue;
            }
            if (isOpen && ofSync == 1) // the time stays for those that follow
                places.Captions.back().Whole.At = places.Captions.back().Text.At;
            close(at);
            open(at, behind);
        }
    }
    close(raw.size());
    return places;
}

TFilePlaces FindFrames(QStringView raw, double rate)
{
    TFilePlaces places;
    static const QRegularExpression ownRate(R"(^\{1\}\{1\}(\d+(?:[.,]\d+)?))"),
        entry(R"(^\s*(?:\{(\d+)\}\{(\d*)\}|\[(\d+)\]\[(\d*)\])(.*)$)");
    bool isFirst = true;
    for (const TFileLine& line : LinesOf(raw)) {
        const QStringView text = PartOf(raw, line);
        const double own = ownRate.match(text.toString()).captured(1).replace(u',', u'.').toDouble();
        if (std::exchange(isFirst, false) && own >= 1) {
            rate = own;
            continue;
        }
        const auto match = entry.match(text.toString());
        if (!match.hasMatch())
            continue;
        const int first = match.capturedLength(1) > 0 ? 1 : 3;
        const double unit = first == 1 ? 1000 / (rate >= 1 ? rate : 25) : 100;
        TFileCaption caption { { line.At, line.Next - line.At },
            { line.At + match.capturedStart(5), match.capturedLength(5) } };
        for (const int group : { first, first + 1 }) {
            if (match.capturedLength(group) == 0)
                continue;
            (group == first ? caption.Start : caption.End) = int(places.Times.size());
            places.Times.push_back({ { line.At + match.capturedStart(group), match.capturedLength(group) },
                std::llrint(match.capturedView(group).toDouble() * unit), unit, int(places.Captions.size()),
                group != first });
        }
        places.Captions.push_back(caption);
    }
    return places;
}

static void AddLyric(QStringView raw, const TFileLine& line, int start, TFilePlaces& places)
{
    TFileTime& time = places.Times[size_t(start)];
    const qsizetype text = time.At + time.Size + 1;
    if (TrimBlanks(raw.sliced(line.At, time.At - line.At)) != u"[")
        return;
    time.Caption = int(places.Captions.size());
    places.Captions.push_back(
        { { line.At, line.Next - line.At }, Trimmed(raw, { text, line.At + line.Size - text }), start });
}

static void AddTimes(const QRegularExpressionMatch& match, const TFileLine& line, int textGroup, TFilePlaces& places)
{
    for (int group = 1; group <= match.lastCapturedIndex(); group++) {
        const QStringView written = match.capturedView(group);
        const bool isClock = written.contains(u':');
        if (group != textGroup)
            places.Times.push_back({ { line.At + match.capturedStart(group), written.size() },
                isClock ? ReadClock(written, false) : written.toLongLong(), isClock ? 0.0 : 1.0 });
    }
}

TFilePlaces FindLyrics(QStringView raw)
{
    static const QRegularExpression time(R"([\[<](\d+:\d+(?:\.\d+)?)[\]>])");
    TFilePlaces places;
    for (const TFileLine& line : LinesOf(raw)) {
        const size_t first = places.Times.size();
        for (const auto& match : Matches(time, PartOf(raw, line)))
            AddTimes(match, line, 0, places);
        if (places.Times.size() == first + 1)
            AddLyric(raw, line, int(first), places);
    }
    return places;
}

TFilePlaces FindInLines(QStringView raw, const QRegularExpression& expression)
{
    const int textGroup = int(expression.namedCaptureGroups().indexOf("text"));
    TFilePlaces places;
    for (const TFileLine& line : LinesOf(raw)) {
        const auto match = expression.match(PartOf(raw, line).toString());
        const size_t first = places.Times.size();
        AddTimes(match, line, textGroup, places);
        if (!match.hasMatch() || textGroup < 0)
            continue;
        for (size_t i = first; i < places.Times.size(); i++) {
            places.Times[i].Caption = int(places.Captions.size());
            places.Times[i].IsEnd = i > first;
        }
        places.Captions.push_back({ { line.At, line.Next - line.At },
            { line.At + match.capturedStart(textGroup), match.capturedLength(textGroup) }, int(first),
            places.Times.size() > first + 1 ? int(first) + 1 : -1 });
    }
    return places;
}
