#include "subtitles/SubtitlePatching.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/CodePage.h"
#include "subtitles/ChangedWords.h"
#include "subtitles/TextFormats.h"

#include <QMultiHash>
#include <QRegularExpression>

#include <cmath>

namespace {

struct TReadLine {
    TCaptionLine Line;
    int Caption = -1;     // in the file
    bool IsTaken = false; // by a line of the document
    int64_t Next = -1;    // start of the blank one that ends it
};
using TReadLines = std::vector<TReadLine>;

bool IsBlankLine(const TCaptionLine& line) { return QStringView(line.Text).trimmed().isEmpty(); }

// In LRC each row of a line, such as its translation, is a caption of its own.
std::vector<TCaptionClassList> WithRowsApart(std::vector<TCaptionClassList> classes)
{
    for (TCaptionClassList& list : classes) {
        std::vector<TCaptionLine> rows;
        for (TCaptionLine& line : list.Lines) {
            line.Styles.resize(size_t(line.Text.size()));
            for (qsizetype end; (end = line.Text.indexOf(u'\r')) >= 0;) {
                const auto styles = line.Styles.begin();
                rows.push_back(
                    { line.Text.first(end), line.Start, line.Duration, { styles, styles + end }, line.Caption });
                line.Text.remove(0, end + 1);
                line.Styles.erase(styles, styles + end + 1);
            }
            rows.push_back(std::move(line));
        }
        list.Lines = std::move(rows);
    }
    return classes;
}

class TPatch {
public:
    TPatch(const TSubtitleTrack& document, QByteArrayView file, int shift)
        : document(document)
        , shift(shift)
        , encoding(EncodingOfSubtitle(file, document.CodePage))
        , raw(RawOf(file, encoding))
        , format(FormatOf(TextInEncoding(file, encoding)))
        , places(format.FindPlaces(raw, document.FrameRate))
        , classes(format.HasRowsApart ? WithRowsApart(document.Classes) : document.Classes)
        , newTimes(places.Times.size())
    {
        for (size_t i = 0; i < newTimes.size(); i++) {
            const TFileTime& time = places.Times[i];
            newTimes[i] = Seen(time.Ms, time.Caption < 0 ? QString() : places.Captions[size_t(time.Caption)].Class);
        }
    }

    std::optional<QByteArray> Result()
    {
        if (places.Times.empty() || classes.empty() || (document.IsChanged() && !TakeLines()))
            return {};
        DropBlanksThatShow();
        for (size_t i = 0; i < newTimes.size(); i++) {
            const TFileTime& time = places.Times[i];
            if (newTimes[i] == time.Ms)
                continue;
            const QStringView old = PartOf(raw, time);
            Replace(time,
                time.Unit > 0 ? QString::number(std::llrint(double(newTimes[i]) / time.Unit))
                              : ClockLike(old, newTimes[i], format.HasCues));
        }
        std::ranges::stable_sort(changes, {}, // a new caption stands before one that goes
            [](const auto& change) { return std::pair(change.first.At, change.first.Size > 0); });
        QString patched;
        patched.reserve(raw.size() + 1024);
        qsizetype done = 0;
        for (const auto& [spot, text] : changes) {
            if (spot.At < done) // inside of a caption that has gone
                continue;
            patched += QStringView(raw).sliced(done, spot.At - done);
            patched += text;
            done = spot.At + spot.Size;
        }
        patched += QStringView(raw).sliced(done);
        const QByteArray bytes = BytesOf(patched, encoding);
        return SaysTheSame(bytes) ? std::optional(bytes) : std::nullopt;
    }

    // The same file in UTF-8, where its own encoding can't hold the new words. Nothing: that isn't why, or it would
    // lose others.
    std::optional<QByteArray> InUtf8(QByteArrayView file) const
    {
        const QString text = TextInEncoding(file, encoding);
        return lacksLetters && BytesInCodePage(text, encoding) == file ? std::optional("\xEF\xBB\xBF" + text.toUtf8())
                                                                       : std::nullopt;
    }

private:
    void Replace(const TFileSpot& spot, const QString& text) { changes.emplace_back(spot, text); }

    int64_t Shown(int64_t ms, const TCaptionClassList& list) const
    {
        return std::max<int64_t>(0, ms + list.Offset + shift);
    }

    const TCaptionClassList& ClassNamed(const QString& name) const
    {
        const auto found = std::ranges::find_if(
            classes, [&](const auto& list) { return list.Name.compare(name, Qt::CaseInsensitive) == 0; });
        return found == classes.end() ? classes.front() : *found;
    }

    int64_t Seen(int64_t ms, const QString& className) const
    {
        const TCaptionClassList& list = ClassNamed(className);
        if (document.TimeScale == 1 && document.FileOffset + list.Offset + shift == 0)
            return ms;
        return Shown(ScaledTime(ms + document.FileOffset, document.TimeScale), list);
    }

    void Read(TSubtitleTrack& target, const QString& text) const
    {
        target.CodePage = document.CodePage;
        target.SetClassFilter(document.ClassFilter().join(u' '));
        target.LoadFromText(text, document.FileName,
            { .BreakAtLineEnd = document.SourceBreaksLines,
                .ClassName = document.FileClass,
                .FrameRate = document.FrameRate });
        if (format.HasRowsApart)
            target.Classes = WithRowsApart(std::move(target.Classes));
    }

    static const TCaptionClassList* ClassLike(TSubtitleTrack& read, const TCaptionClassList& list, bool isOnly)
    {
        const int index = isOnly && read.GetClassCount() == 1 ? 0 : read.FindClass(list.Name); // it may have a new name
        return index < 0 ? nullptr : &read.Classes[size_t(index)];
    }

    // What the file's times can be written to.
    int64_t Tolerance() const
    {
        double unit = 0;
        for (const TFileTime& time : places.Times)
            unit = std::max(unit, time.Unit);
        return 1 + std::min<int64_t>(50, format.CountsHundredths ? 5 : std::llrint(unit / 2));
    }

    bool IsBlankCaption(const TFileCaption& caption) const
    {
        static const QRegularExpression blank("<[^<>]*>|&nbsp;?", QRegularExpression::CaseInsensitiveOption);
        return TrimBlanks(PartOf(raw, caption.Text).toString().remove(blank)).isEmpty();
    }

    // What another caption follows at once isn't read. Where that one is later now, or has gone, it would end the line
    // before, which is seen to last.
    void DropBlanksThatShow()
    {
        const auto followsAtOnce = [](int64_t gap) { return gap >= 0 && gap < FollowsAtOnce; };
        for (size_t i = 0; format.Blank && i < places.Captions.size(); i++) {
            const TFileCaption& caption = places.Captions[i];
            const auto next = std::find_if(places.Captions.begin() + ptrdiff_t(i) + 1, places.Captions.end(),
                [&](const TFileCaption& other) { return other.Class == caption.Class; });
            if (next == places.Captions.end()
                || !followsAtOnce(places.Times[size_t(next->Start)].Ms - places.Times[size_t(caption.Start)].Ms)
                || !IsBlankCaption(caption))
                continue;
            const TCaptionClassList& list = ClassNamed(caption.Class);
            const auto startOf = [&](const TCaptionLine& line) { return Shown(line.Start, list); };
            const int64_t start = newTimes[size_t(caption.Start)];
            const auto line = std::ranges::lower_bound(list.Lines, start, {}, startOf);
            if (line == list.Lines.end() || !followsAtOnce(startOf(*line) - start))
                Replace(caption.Whole, {});
        }
    }

    // The lines of the file, and where each stands. A mark at the end of its text tells.
    std::vector<TReadLines> ReadMarked() const
    {
        std::vector<TReadLines> read;
        QString sign = "~"; // or more of them, where the file's own words could look like a mark
        while (sign.size() < 50 && raw.contains(sign))
            sign += sign;
        const QRegularExpression mark(sign + "(\\d{7})" + sign + '$');
        QString marked;
        qsizetype done = 0;
        QHash<std::pair<QString, int64_t>, int> blanks;
        for (size_t i = 0; i < places.Captions.size(); i++) {
            const TFileCaption& caption = places.Captions[i];
            if (IsBlankCaption(caption)) {
                if (caption.Start >= 0)
                    blanks[{ caption.Class, places.Times[size_t(caption.Start)].Ms }] = int(i);
                continue;
            }
            const qsizetype end = caption.Text.At + caption.Text.Size;
            marked += QStringView(raw).sliced(done, end - done);
            marked += sign + QString::number(i).rightJustified(7, u'0') + sign;
            done = end;
        }
        marked += QStringView(raw).sliced(done);
        std::recursive_mutex own;
        TSubtitleTrack file(own);
        Read(file, TextInEncoding(BytesOf(marked, encoding), encoding));
        for (const TCaptionClassList& list : classes) {
            const TCaptionClassList* known = ClassLike(file, list, classes.size() == 1);
            TReadLines lines;
            for (TCaptionLine line : known ? known->Lines : std::vector<TCaptionLine>()) {
                int caption = -1;
                if (const auto match = mark.match(line.Text);
                    match.hasMatch() && match.capturedView(1).toUInt() < places.Captions.size()) {
                    caption = match.capturedView(1).toInt();
                    line.Text.truncate(match.capturedStart());
                    while (line.Text.endsWith(u'\r') || line.Text.endsWith(u' '))
                        line.Text.chop(1);
                    line.Styles.resize(size_t(line.Text.size()));
                } else if (IsBlankLine(line)) {
                    caption = blanks.value({ format.HasClasses ? list.Name.toUpper() : QString(), line.Start }, -1);
                }
                if (!lines.empty() && IsBlankLine(line))
                    lines.back().Next = line.Start;
                lines.push_back({ std::move(line), caption });
            }
            read.push_back(std::move(lines));
        }
        return read;
    }

    // Each line of the document takes its own in the file: the same one, else the one of its time, of its words, or of
    // its place. What is left over there was removed, and here is new.
    bool TakeLines()
    {
        std::vector<TReadLines> read = ReadMarked();
        std::vector<std::vector<int>> taken;
        newStarts.assign(places.Captions.size(), -1);
        for (size_t i = 0; i < read.size(); i++) {
            const TCaptionClassList& list = classes[i];
            taken.push_back(Matches(list, read[i]));
            for (size_t k = 0; k < taken[i].size(); k++) {
                const TReadLine* own = taken[i][k] < 0 ? nullptr : &read[i][size_t(taken[i][k])];
                if (own && own->Caption >= 0)
                    newStarts[size_t(own->Caption)] = Shown(list.Lines[k].Start, list);
            }
        }
        for (size_t i = 0; i < read.size(); i++) {
            if (!TakeClass(classes[i], read[i], taken[i]))
                return false;
        }
        return true;
    }

    // For each line of the document its own in the file, or -1.
    std::vector<int> Matches(const TCaptionClassList& list, TReadLines& read) const
    {
        QMultiHash<int64_t, size_t> byTime;
        for (size_t i = read.size(); i-- > 0;)
            byTime.insert(Seen(read[i].Line.Start, list.Name), i);
        std::vector<int> taken(list.Lines.size(), -1);
        const auto take = [&](size_t line, size_t own) {
            taken[line] = int(own);
            read[own].IsTaken = true;
        };
        for (const bool sameWords : { true, false }) {
            for (size_t k = 0; k < taken.size(); k++) {
                const TCaptionLine& line = list.Lines[k];
                for (const int64_t near : { 0, -1, 1 }) {
                    for (const size_t own : byTime.values(Shown(line.Start, list) + near)) {
                        if (taken[k] < 0 && !read[own].IsTaken && IsBlankLine(line) == IsBlankLine(read[own].Line)
                            && (!sameWords || IsSame(line, read[own].Line)))
                            take(k, own);
                    }
                }
            }
        }
        QMultiHash<QString, size_t> byWords; // the latest that was inserted comes first
        for (size_t i = read.size(); i-- > 0;) {
            if (!read[i].IsTaken)
                byWords.insert(read[i].Line.Text, i);
        }
        for (size_t k = 0; k < taken.size(); k++) {
            const auto found = taken[k] < 0 ? byWords.find(list.Lines[k].Text) : byWords.end();
            if (found == byWords.end())
                continue;
            take(k, *found);
            byWords.erase(found);
        }

        int last = -1; // what has new words and another time stands between the same neighbours
        for (size_t k = 0; k < taken.size(); k++) {
            for (size_t i = size_t(last + 1); taken[k] < 0 && i < read.size() && !read[i].IsTaken; i++) {
                if (IsBlankLine(list.Lines[k]) == IsBlankLine(read[i].Line))
                    take(k, i);
            }
            last = std::max(last, taken[k]);
        }
        return taken;
    }

    bool TakeClass(const TCaptionClassList& list, const TReadLines& read, const std::vector<int>& taken)
    {
        for (size_t i = 0; i < read.size(); i++) {
            const TReadLine& own = read[i];
            if (!own.IsTaken && own.Caption >= 0 && (format.Blank || !IsBlankLine(own.Line)) && !IsRepeated(read, i))
                Replace(places.Captions[size_t(own.Caption)].Whole, {});
        }
        std::vector<int> next(taken.size(), INT_MAX); // of those that stay, the one that follows
        for (size_t k = taken.size(); k-- > 1;) {
            const bool stays = taken[k] >= 0 && !IsMoved(list, list.Lines[k], read[size_t(taken[k])]);
            next[k - 1] = stays ? taken[k] : next[k];
        }
        const TReadLine* before = nullptr;
        for (size_t k = 0; k < taken.size(); k++) {
            const TCaptionLine& line = list.Lines[k];
            if (IsBlankLine(line) && !format.Blank)
                continue;
            if (taken[k] < 0) {
                if (!Insert(list, k, before))
                    return false;
                continue;
            }
            const TReadLine& own = read[size_t(taken[k])];
            if (own.Caption >= 0 && IsMoved(list, line, own)
                && (&own < before || taken[k] > next[k] || LeavesOthers(size_t(own.Caption)))) {
                Replace(places.Captions[size_t(own.Caption)].Whole, {}); // it has passed others, or parts from them
                if (!Insert(list, k, before, &own))
                    return false;
                continue;
            }
            if (own.Caption < 0) {
                if (Shown(line.Start, list) != Seen(own.Line.Start, list.Name))
                    return false;
                continue;
            }
            if (!TakeLine(list, k, own))
                return false;
            for (size_t i = size_t(taken[k]) + 1; i < read.size() && IsRepeated(read, i); i++) {
                if (read[i].Caption >= 0)
                    TakeLine(list, k, read[i]);
            }
            before = &own;
        }
        return true;
    }

    // In LRC a translation may say the same. The two are read as one, and so change together.
    bool IsRepeated(const TReadLines& read, size_t index) const
    {
        const TReadLine& own = read[index];
        return format.HasRowsApart && index > 0 && !own.IsTaken && own.Line == read[index - 1].Line
            && (read[index - 1].IsTaken || IsRepeated(read, index - 1));
    }

    static bool IsSame(const TCaptionLine& a, const TCaptionLine& b)
    {
        return a.Text == b.Text && a.Styles == b.Styles;
    }

    // Those of other languages that have the same time in the file, and keep it.
    bool LeavesOthers(size_t caption) const
    {
        const int start = places.Captions[caption].Start;
        size_t other = caption;
        while (other > 0 && places.Captions[other - 1].Start == start)
            other--;
        for (; other < places.Captions.size() && places.Captions[other].Start == start; other++) {
            if (newStarts[other] >= 0 && std::abs(newStarts[other] - newStarts[caption]) > 1)
                return true;
        }
        return false;
    }

    bool IsMoved(const TCaptionClassList& list, const TCaptionLine& line, const TReadLine& own) const
    {
        return std::abs(Shown(line.Start, list) - Seen(own.Line.Start, list.Name)) > 1;
    }

    bool TakeLine(const TCaptionClassList& list, size_t index, const TReadLine& own)
    {
        const TCaptionLine& line = list.Lines[index];
        const TFileCaption& caption = places.Captions[size_t(own.Caption)];
        const bool isMoved = IsMoved(list, line, own);
        if (isMoved && caption.Start >= 0)
            newTimes[size_t(caption.Start)] = Shown(line.Start, list);
        if (caption.End >= 0) {
            const TCaptionLine* next = index + 1 < list.Lines.size() ? &list.Lines[index + 1] : nullptr;
            const bool isEnded = next && IsBlankLine(*next);
            if (line.Duration >= 1 && (isMoved || line.Duration != own.Line.Duration))
                newTimes[size_t(caption.End)] =
                    Shown(format.HasCues ? EndOfCaption(list.Lines, index) : int64_t(line.Start) + line.Duration, list);
            else if (line.Duration < 1 && isEnded && own.Next >= 0
                && std::abs(Shown(next->Start, list) - Seen(own.Next, list.Name)) > 1)
                newTimes[size_t(caption.End)] = Shown(next->Start, list) + 1;
            else if (line.Duration < 1 && next && !isEnded // the last one was given an end, and others have come since
                && Shown(next->Start, list) + 1 < Seen(int64_t(own.Line.Start) + own.Line.Duration, list.Name))
                newTimes[size_t(caption.End)] = Shown(next->Start, list);
        }
        if (IsSame(line, own.Line))
            return true;
        if (format.HasPlaceInCue && PlaceOf(line) != PlaceOf(own.Line))
            Replace(BehindTimes(caption), WithPlace(PartOf(raw, BehindTimes(caption)).toString(), line));
        const auto text = Words(line, own);
        if (text)
            Replace(caption.Text, *text);
        return text.has_value();
    }

    // In WebVTT this says where the caption stands.
    TFileSpot BehindTimes(const TFileCaption& caption) const
    {
        const TFileTime& end = places.Times[size_t(caption.End)];
        const qsizetype from = end.At + end.Size;
        const QStringView rest = QStringView(raw).sliced(from);
        return { from,
            std::find_if(rest.begin(), rest.end(), [](QChar c) { return c == u'\n' || c == u'\r'; }) - rest.begin() };
    }

    static int PlaceOf(const TCaptionLine& line) { return line.Styles.empty() ? 0 : line.Styles.front().Place(); }

    static QString WithPlace(QString settings, const TCaptionLine& line)
    {
        static const QRegularExpression place("\\s+line:\\S+");
        return settings.remove(place) + (PlaceOf(line) == 8 ? " line:0" : "");
    }

    // `moved` is the line as the file has it in another place.
    bool Insert(const TCaptionClassList& list, size_t index, const TReadLine* before, const TReadLine* moved = nullptr)
    {
        const TCaptionLine& line = list.Lines[index];
        const TFileCaption* const old = moved ? &places.Captions[size_t(moved->Caption)] : nullptr;
        const auto words = old && IsSame(line, moved->Line) ? std::optional(PartOf(raw, old->Text).toString())
            : IsBlankLine(line)                             ? std::optional(QString(format.Blank))
            : old                                           ? Words(line, *moved)
                                                            : Words(line);
        if (!words || places.Captions.empty() || !format.Caption)
            return false;
        QString settings = old && format.HasCues ? PartOf(raw, BehindTimes(*old)).toString() : QString();
        if (format.HasPlaceInCue && (!old || PlaceOf(line) != PlaceOf(moved->Line)))
            settings = WithPlace(settings, line);

        const int64_t start = Shown(line.Start, list), end = Shown(EndOfCaption(list.Lines, index), list);
        size_t behind = before ? size_t(before->Caption) + 1 : 0; // so many captions
        const auto startOf = [&](size_t caption) { return newTimes[size_t(places.Captions[caption].Start)]; };
        while (format.HasClasses && behind < places.Captions.size() && startOf(behind) <= start
            && (behind == 0 || startOf(behind) >= startOf(behind - 1)))
            behind++; // other languages
        const TFileSpot last =
            behind > 0 ? places.Captions[behind - 1].Whole : TFileSpot { places.Captions[0].Whole.At, 0 };
        const QString lineEnd = LineEnd();
        const TFileSpot place { last.At + last.Size, 0 };
        const QStringView above = QStringView(raw).first(place.At);
        const bool endsLine = above.isEmpty() || above.endsWith(u'\n') || above.endsWith(u'\r'),
                   endsCue = above.isEmpty() || above.endsWith(lineEnd + lineEnd);
        const QString gap = (endsLine ? QString() : lineEnd) + (format.HasCues && !endsCue ? lineEnd : QString());
        Replace(place,
            gap
                + format.Caption({ start, end, places.Captions.size() + ++inserted, list.Name, *words, settings,
                    PartOf(raw, places.Times.front()), lineEnd }));
        return true;
    }

    QString LineEnd() const { return raw.contains(u"\r\n") ? "\r\n" : "\n"; }

    std::optional<QString> Words(const TCaptionLine& line) const
    {
        const QString text = format.Words ? format.Words(line).replace("\r\n", LineEnd()) : QString();
        const auto written = text.isEmpty() ? std::nullopt : RawOfText(text, encoding);
        lacksLetters |= !text.isEmpty() && !written;
        return written;
    }

    // What wasn't changed keeps its codes, which may say more than is shown.
    std::optional<QString> Words(const TCaptionLine& line, const TReadLine& own) const
    {
        const QStringView rawText = PartOf(raw, places.Captions[size_t(own.Caption)].Text);
        if (const auto words = WordsInPlace(line, own.Line, TextOfRaw(rawText, encoding)))
            return words;
        static const QRegularExpression voice("^\\s*<v\\b[^<>]*>");
        const auto words = Words(line);
        return words ? std::optional(voice.match(rawText.toString()).captured() + *words) : std::nullopt;
    }

    std::optional<QString> WordsInPlace(
        const TCaptionLine& line, const TCaptionLine& before, const QString& written) const
    {
        static const QRegularExpression codes("[<>&{}\\\\]");
        const std::vector<TFileSpot> spots = FindCharacters(written, before.Text);
        if (spots.empty())
            return {};
        QString text;
        qsizetype done = 0;
        for (const TChangedWords& part : ChangedWords(before, line)) {
            const auto first = spots.begin() + part.Old.At, last = first + std::max<qsizetype>(part.Old.Size, 1) - 1;
            const QString words = PartOf(line.Text, part.New).toString();
            const auto isApart = [](const TFileSpot& a, const TFileSpot& b) { return b.At > a.At + a.Size; };
            if (!part.HasOneStyle || words.contains(codes) || std::adjacent_find(first, last + 1, isApart) != last + 1)
                return {};
            const auto kept = RawOfText(written.sliced(done, first->At - done), encoding),
                       changed = words.isEmpty() ? QString() : Words({ .Text = words });
            if (!kept || !changed)
                return {};
            text += *kept + *changed;
            done = last->At + last->Size;
        }
        const auto rest = RawOfText(written.sliced(done), encoding);
        return rest ? std::optional(text + *rest) : std::nullopt;
    }

    // In SubRip, what stands in braces is a code, so a word there is written but not shown.
    TCaptionLine AsShown(const TCaptionLine& line) const
    {
        if (!format.HidesBraces || !line.Text.contains(u'{'))
            return line;
        std::recursive_mutex own;
        TSubtitleTrack read(own);
        Read(read, "00:00:01,000 --> 00:00:02,000\n" + CaptionLineToSubRip(line.Text, line.Styles));
        TCaptionLine shown = read.Classes.empty() ? TCaptionLine() : read.Classes[0].Lines[0];
        shown.Start = line.Start;
        return shown;
    }

    // Times are written in many ways, and a format may lack a colour. Only the lines tell.
    bool SaysTheSame(QByteArrayView bytes) const
    {
        const QByteArray taken = EncodingOfSubtitle(bytes, document.CodePage); // the new letters may mislead a reader
        lacksLetters = taken != encoding && TextInEncoding(bytes, taken) != TextInEncoding(bytes, encoding);
        if (lacksLetters)
            return false;
        std::recursive_mutex own;
        TSubtitleTrack read(own);
        Read(read, TextInEncoding(bytes, encoding));
        const int64_t tolerance = Tolerance();
        const auto words = [this](const std::vector<TCaptionLine>& lines, auto time) {
            std::vector<std::pair<int64_t, const TCaptionLine*>> shown;
            for (const TCaptionLine& line : lines) {
                if (format.EndsOnlyByBlanks || !IsBlankLine(line))
                    shown.emplace_back(time(line.Start), &line);
            }
            return shown;
        };
        return std::ranges::all_of(classes, [&](const TCaptionClassList& list) {
            std::vector<TCaptionLine> lines;
            std::ranges::transform(
                list.Lines, std::back_inserter(lines), [&](const auto& line) { return AsShown(line); });
            const auto shown = words(lines, [&](int64_t ms) { return Shown(ms, list); });
            const TCaptionClassList* known = ClassLike(read, list, classes.size() == 1);
            return !known
                ? shown.empty()
                : std::ranges::equal(words(known->Lines, [](int64_t ms) { return std::max<int64_t>(ms, 0); }), shown,
                    [&](const auto& one, const auto& other) {
                        return std::abs(one.first - other.first) <= tolerance && one.second->Text == other.second->Text
                            && one.second->Styles == other.second->Styles;
                    });
        });
    }

    const TSubtitleTrack& document;
    const int shift;
    const QByteArray encoding;
    const QString raw;
    const TTextFormat format;
    const TFilePlaces places;
    const std::vector<TCaptionClassList> classes; // the document's
    std::vector<int64_t> newTimes;                // ms
    std::vector<int64_t> newStarts;               // of the captions, in ms; -1: it goes
    std::vector<std::pair<TFileSpot, QString>> changes;
    size_t inserted = 0;
    mutable bool lacksLetters = false;
};

} // namespace

std::optional<QByteArray> PatchedSubtitles(const TSubtitleTrack& document, QByteArrayView file, int shift)
{
    TPatch patch(document, file, shift);
    if (const auto patched = patch.Result())
        return patched;
    const auto inUtf8 = patch.InUtf8(file);
    return inUtf8 ? TPatch(document, *inUtf8, shift).Result() : std::nullopt;
}
