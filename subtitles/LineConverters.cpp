// Formats with a caption for each line or for a few lines.
#include "subtitles/Converters.h"

#include "core/texts/TextRoutines.h"
#include "subtitles/SamiWriter.h"
#include "subtitles/SubtitleTrack.h"

#include <QHash>
#include <QRegularExpression>

#include <array>
#include <cmath>
#include <optional>

namespace {

struct TSpan {
    int64_t Start = 0; // ms
    int64_t End = 0;
    size_t Caption = 0; // the number of the line in which they stand
};

// A format that hasn't shown itself by then is another one.
bool IsHopeless(const TSamiWriter& sami, size_t line, size_t limit) { return line > limit && sami.Lines.isEmpty(); }

QString WithBreaks(QStringView text) { return EscapeBrackets(text).replace(u'|', QLatin1StringView("<BR>")); }

// "5" is 500 ms, "50" as well; players differ in how many digits they write.
std::optional<int> ReadFraction(const QString& digits)
{
    bool ok = false;
    const int ms = digits.leftJustified(3, u'0', true).toInt(&ok);
    return ok && ms >= 0 ? std::optional(ms) : std::nullopt;
}

// "00:00:01.50,00:00:03.00"
std::optional<TSpan> ReadSubViewerTime(QStringView line)
{
    std::array<int, 6> clock {};
    auto& [h1, m1, s1, h2, m2, s2] = clock;
    QString startFraction, endFraction;
    if (line.count(u':') != 4
        || WideScanf(line, u"%d:%d:%d.%s,%d:%d:%d.%s", { &h1, &m1, &s1, &startFraction, &h2, &m2, &s2, &endFraction })
            != 8)
        return {};
    const auto startMs = ReadFraction(startFraction), endMs = ReadFraction(endFraction);
    if (!startMs || !endMs)
        return {};
    const qsizetype comma = line.indexOf(u',');
    return TSpan { SignedClockMs(line.first(comma), h1, m1, s1, *startMs),
        SignedClockMs(line.sliced(comma), h2, m2, s2, *endMs) - 1 };
}

// "00:00:01,000", "00:00:01.000" or "00:01.000"; blanks inside and text behind it don't matter.
std::optional<int64_t> ReadSubRipClock(QStringView text)
{
    std::array<int64_t, 4> fields {};
    size_t field = 0;
    bool hasDigits = false, isNegative = false;
    for (const QChar c : text) {
        if (c >= u'0' && c <= u'9') {
            fields[field] = std::min<int64_t>(fields[field] * 10 + (c.unicode() - '0'), INT32_MAX);
            hasDigits = true;
        } else if (hasDigits && field < 2 && c == u':') {
            field++;
            hasDigits = false;
        } else if (hasDigits && (field == 1 || field == 2) && (c == u',' || c == u'.')) {
            if (field == 1)
                fields = { 0, fields[0], fields[1] };
            field = 3;
            hasDigits = false;
        } else if (c == u'-' && !hasDigits) {
            isNegative = true;
        } else if (!c.isSpace() || (hasDigits && field == 3)) {
            break;
        }
    }
    if (field < 3 || !hasDigits)
        return {};
    return (isNegative ? -1 : 1) * ClockMs(fields[0], fields[1], fields[2], fields[3]);
}

// "00:00:01,000 --> 00:00:02,500"; behind it may stand coordinates.
std::optional<TSpan> ReadSubRipTime(QStringView line)
{
    const qsizetype arrow = line.indexOf(u"-->");
    if (arrow < 0)
        return {};
    const auto start = ReadSubRipClock(line.first(arrow)), end = ReadSubRipClock(line.sliced(arrow + 3));
    return start && end ? std::optional(TSpan { *start, *end - 1 }) : std::nullopt;
}

} // namespace

TSamiLines ConvertSubViewerToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    std::optional<TSpan> time;
    QString text;
    const auto write = [&] {
        sami.AddCaption(time->Start, time->End, text, time->Caption);
        text.clear();
        time.reset();
    };
    for (size_t i = 0; i < source.size() && !IsHopeless(sami, i, 101); i++) {
        if (!time) {
            time = ReadSubViewerTime(source[i]);
            if (time)
                time->Caption = i + 1;
        } else if (source[i].trimmed().isEmpty())
            write();
        else
            text +=
                (text.isEmpty() ? "" : "<br>") + EscapeBrackets(source[i]).replace("[br]", "<BR>", Qt::CaseInsensitive);
    }
    if (time && !text.isEmpty())
        write();
    return sami.Lines;
}

TSamiLines ConvertSubRipToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    std::optional<TSpan> time;
    QList<QStringView> lines;
    const auto write = [&] {
        QString text;
        for (const QStringView line : std::as_const(lines))
            text += (text.isEmpty() ? "" : "<br>") + EscapeBrackets(line);
        if (time && !text.isEmpty())
            sami.AddCaption(time->Start, time->End, ConvertSsaOverrides(text), time->Caption);
        lines.clear();
    };
    const auto dropBlank = [&] {
        while (!lines.isEmpty() && lines.back().trimmed().isEmpty())
            lines.removeLast();
    };
    for (size_t i = 0; i < source.size() && !IsHopeless(sami, i, 101); i++) {
        const auto next = ReadSubRipTime(source[i]);
        if (!next) {
            lines << source[i];
            continue;
        }
        dropBlank();
        if (!lines.isEmpty() && ParseInteger(lines.back())) // the next caption's
            lines.removeLast();
        dropBlank();
        write();
        time = next;
        time->Caption = i + 1;
    }
    dropBlank();
    write();
    return sami.Lines;
}

namespace {

// "<v Ann><c.yellow>Hi</c> <00:01.500>there": its colours have names, and parts may appear one by one.
QString ReadWebVttText(QStringView line)
{
    static const QRegularExpression time("<[\\d:.]+>"),
        color("<c[^<>]*\\.(white|lime|cyan|red|yellow|magenta|blue)\\b[^<>]*>"), otherClass("<c(\\.[^<>]*)?>");
    QString text = line.toString();
    if (text.contains(u'<'))
        text.remove(time).replace(color, "<font color=\\1>").replace(otherClass, "<font>").replace("</c>", "</font>");
    return EscapeBrackets(text.replace("&gt;", ">")).replace("&lt;", "<<");
}

// "00:01.000 --> 00:02.000 line:10%" stands in the upper half. Lines without "%" are counted, and some 15 fill a
// picture.
bool IsAtTop(const QString& timeLine)
{
    static const QRegularExpression place("\\sline:(\\d+)(\\.\\d+)?(%?)");
    const auto match = place.match(timeLine);
    return match.hasMatch() && match.capturedView(1).toInt() < (match.capturedView(3).isEmpty() ? 8 : 50);
}

} // namespace

// https://www.w3.org/TR/webvtt1/
TSamiLines ConvertWebVttToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    for (size_t i = 1; i < source.size() && source[0].startsWith(u"WEBVTT"); i++) {
        const auto time = ReadSubRipTime(source[i]);
        if (!time) // a note, a style, or the name of a cue
            continue;
        const size_t caption = i + 1;
        const QString place = IsAtTop(source[i].toString()) ? "<an 8>" : "";
        QStringList lines;
        while (i + 1 < source.size() && !source[i + 1].isEmpty() && source[i + 1].trimmed().isEmpty())
            i++; // automatic captions begin with a line of one space
        while (i + 1 < source.size() && !source[i + 1].trimmed().isEmpty())
            lines << ReadWebVttText(source[++i]);
        if (!lines.isEmpty())
            sami.AddCaption(time->Start, time->End, place + lines.join("<br>"), caption);
    }
    return sami.Lines;
}

TSamiLines ConvertTimeCodeToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    for (size_t i = 0; i < source.size() && !IsHopeless(sami, i, 101); i++) {
        std::array<int, 6> clock {};
        auto& [h1, m1, s1, h2, m2, s2] = clock;
        QString text;
        if (WideScanf(source[i], u"{%d:%d:%d}{%d:%d:%d}%s", { &h1, &m1, &s1, &h2, &m2, &s2, &text }) != 7)
            continue;
        const auto written = source[i].split(u'}');
        sami.AddCaption(
            SignedClockMs(written[0], h1, m1, s1), SignedClockMs(written[1], h2, m2, s2) - 1, WithBreaks(text), i + 1);
    }
    return sami.Lines;
}

TSamiLines ConvertSetTimeToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    int time = -1;
    QString text;
    for (size_t i = 0; i < source.size() && !IsHopeless(sami, i, 251); i++) {
        const int before = time;
        if (source[i].size() > 16)
            WideScanf(source[i], u";Set.Time.Start=%d", { &time });
        if (!source[i].startsWith(u';'))
            text += EscapeBrackets(source[i]);
        if (time != before && before >= 0) {
            sami.AddOpenCaption(before, text, i + 1);
            text.clear();
        }
    }
    if (time >= 0)
        sami.AddOpenCaption(time, text, source.size() + 1);
    return sami.Lines;
}

TSamiLines ConvertTmPlayerToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    for (size_t i = 0; i < source.size() && !IsHopeless(sami, i, 51); i++) {
        int hours = 0, minutes = 0, seconds = 0;
        QString text;
        const int fields = WideScanf(source[i], u"%d:%d:%d:%s", { &hours, &minutes, &seconds, &text });
        const bool isEnd = fields == 3 && source[i].trimmed().endsWith(u':'); // a time without words
        if (fields == 4 || isEnd)
            sami.AddOpenCaption(SignedClockMs(source[i].chopped(text.size()), hours, minutes, seconds),
                isEnd ? " " : WithBreaks(text), i + 1);
    }
    return sami.Lines;
}

namespace {

// "{y:i}a|b" is "<I>a</I><BR>b". A code in lower case holds until the line's end, one in upper case until the
// caption's.
class TMicroDvdText {
public:
    QString Convert(QStringView source)
    {
        bool lineStart = true;
        const QChar* const codesEnd = source.data() + std::max<qsizetype>(source.lastIndexOf(u'}'), 0);
        while (!source.isEmpty()) {
            const QChar c = source[0];
            const qsizetype codeEnd = c == u'{' && source.data() < codesEnd ? source.indexOf(u'}') : -1;
            if (codeEnd > 0) {
                ReadCode(source.sliced(1, codeEnd - 1));
                source = source.sliced(codeEnd + 1);
                continue;
            }
            source = source.sliced(1);
            if (c == u'|') {
                for (int i = int(open.size()) - 1; i >= 0; i--)
                    Close(size_t(i));
                text += "<BR>";
            } else if (c == u'/' && lineStart) {
                Open(0, "<I>", true);
            } else {
                text += c;
            }
            lineStart = c == u'|';
        }
        return text;
    }

private:
    void ReadCode(QStringView code)
    {
        const bool untilLineEnd = !code.isEmpty() && code[0].isLower();
        const QStringView value = code.mid(2);
        if (code.startsWith(u"Y:", Qt::CaseInsensitive)) {
            for (const QChar style : value) {
                if (const qsizetype index = QStringView(u"IBU").indexOf(style.toUpper()); index >= 0)
                    Open(size_t(index), "<" + QString(style.toUpper()) + ">", untilLineEnd);
            }
        } else if (code.startsWith(u"C:", Qt::CaseInsensitive)) {
            const QStringView bgr = value.startsWith(u'$') ? value.sliced(1) : value;
            if (bgr.size() == 6)
                Open(3, QString("<Font Color=#%1%2%3>").arg(bgr.sliced(4), bgr.sliced(2, 2), bgr.first(2)),
                    untilLineEnd);
        }
    }

    void Open(size_t style, const QString& tag, bool untilLineEnd)
    {
        Close(style);
        text += tag;
        open[style] = untilLineEnd;
    }

    void Close(size_t style)
    {
        static constexpr std::array closing { "</I>", "</B>", "</U>", "</Font>" };
        if (std::exchange(open[style], false))
            text += closing[style];
    }

    QString text;
    std::array<bool, 4> open {}; // italic, bold, underlined, coloured: until the line's end
};

// "{1}{1}23.976" in the first line is the rate that the pictures are counted by; some write a comma.
std::optional<double> ReadMicroDvdRate(QStringView line)
{
    QString text;
    if (WideScanf(line, u"{1}{1}%s", { &text }) != 1)
        return {};
    text.replace(u',', u'.');
    qsizetype size = 0;
    while (size < text.size() && (text[size].isDigit() || text[size] == u'.'))
        size++;
    const double rate = TextToFloatDef(text.first(size), 0);
    return rate >= 1 ? std::optional(rate) : std::nullopt;
}

} // namespace

TSamiLines ConvertMicroDvdToSami(TTextLines source, const QString& className)
{
    TSamiWriter sami(className);
    double rate = source.FrameRate;
    const auto ownRate = source.empty() ? std::nullopt : ReadMicroDvdRate(source[0]);
    if (ownRate)
        rate = *ownRate;
    if (!(rate >= 1))
        rate = 25;

    for (size_t i = ownRate ? 1 : 0; i < source.size() && !IsHopeless(sami, i, 51); i++) {
        constexpr int none = INT32_MIN;
        int start = none, end = none;
        QString text;
        double unit = 1000 / rate; // ms
        int fields = WideScanf(source[i], u"{%d}{%d}%s", { &start, &end, &text });
        if (fields == 0) {
            unit = 100;
            fields = WideScanf(source[i], u"[%d][%d]%s", { &start, &end, &text });
        }
        if (fields != 3 || start == none)
            continue;
        const double last = end == none ? start + 60.0 : end;
        sami.AddCaption(
            std::llrint(start * unit), std::llrint(last * unit), TMicroDvdText().Convert(EscapeBrackets(text)), i + 1);
    }
    return sami.Lines;
}

bool CountsPicturesOfFilm(TTextLines microDvd)
{
    return !microDvd.empty() && !ReadMicroDvdRate(microDvd[0])
        && std::ranges::any_of(microDvd, [](QStringView line) { return line.trimmed().startsWith(u'{'); });
}

namespace {

struct TWord {
    qsizetype Position = 0;
    std::optional<int64_t> Start; // ms
};

int64_t LrcMs(QStringView written, int minutes, double seconds)
{
    return SignedClockMs(written, 0, minutes, 0, int64_t(std::floor(std::min(std::abs(seconds), 1e9) * 1000 + 1e-4)));
}

// "<00:12.50>" stands before each word that is sung from then on.
QString TakeWordTags(QStringView rest, std::vector<TWord>& words)
{
    QString clean;
    for (;;) {
        const qsizetype start = rest.indexOf(u'<');
        const qsizetype end = start < 0 ? -1 : rest.indexOf(u'>', start);
        if (end < 0)
            return clean += rest;
        clean += rest.first(start);
        int minutes = 0;
        double seconds = 0;
        const QStringView tag = rest.sliced(start, end + 1 - start);
        const bool timed = WideScanf(tag, u"<%d:%f>", { &minutes, &seconds }) == 2;
        words.push_back({ clean.size(), timed ? std::optional(LrcMs(tag, minutes, seconds)) : std::nullopt });
        rest = rest.sliced(end + 1);
    }
}

} // namespace

TSamiLines ConvertLrcToSami(TTextLines source, const QString& className)
{
    // A line is written once for each of its times, so a few long ones could fill the memory.
    constexpr qsizetype longestLine = 4096, mostCharacters = 10'000'000;
    qsizetype written = 0;

    TSamiWriter sami(className);
    size_t above = 0;   // so many ":" stand in the rows above, and each time has one
    size_t caption = 0; // so many, and the times of this row up to the one that is read
    const auto add = [&](int64_t start, const QString& text) {
        sami.AddOpenCaption(start, text, caption);
        written += text.size();
    };
    QHash<int64_t, qsizetype> lineAt; // each time's text, in `sami`
    const auto addLine = [&](int64_t start, const QString& text) {
        const auto found = lineAt.constFind(start);
        if (found == lineAt.constEnd() || sami.Lines[*found].size() > longestLine) {
            add(start, text);
            lineAt[start] = sami.Lines.size() - 1;
        } else if (QString& line = sami.Lines[*found]; line == " ") {
            line = text;
        } else if (text != " " && text != line) { // a translation, or how the line is spoken
            line += "<br>" + text;
            written += text.size();
        }
    };
    for (size_t i = 0; i < source.size() && !IsHopeless(sami, i, 26) && written < mostCharacters; i++) {
        caption = std::exchange(above, above + size_t(source[i].count(u':')));
        QStringView line = source[i].trimmed();
        if (line.size() > longestLine)
            continue;
        std::vector<int64_t> starts;
        for (qsizetype end; line.startsWith(u'[') && (end = line.indexOf(u']')) > 0;
             line = line.sliced(end + 1).trimmed()) {
            int minutes = 0;
            double seconds = 0;
            if (WideScanf(line.first(end + 1), u"[%d:%f]", { &minutes, &seconds }) != 2)
                break;
            starts.push_back(LrcMs(line.first(end), minutes, seconds));
        }
        if (starts.empty())
            continue;

        std::vector<TWord> words;
        const QString clean = TakeWordTags(line, words);
        for (const int64_t start : starts) {
            caption++;
            addLine(start, clean.isEmpty() ? " " : EscapeBrackets(clean)); // a time without words ends the verse
        }
        for (size_t k = 0; k < words.size(); k++) {
            const qsizetype from = words[k].Position;
            caption += words[k].Start.has_value();
            if (from == 0 || !words[k].Start)
                continue;
            const qsizetype to = k + 1 < words.size() ? words[k + 1].Position : clean.size();
            const QStringView text = clean;
            add(*words[k].Start,
                EscapeBrackets(text.first(from)) + "<font color=Yellow>" + EscapeBrackets(text.sliced(from, to - from))
                    + "</Font>" + EscapeBrackets(text.sliced(to)));
        }
    }
    return sami.Lines;
}
