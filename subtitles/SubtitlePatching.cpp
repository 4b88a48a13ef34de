/*
 * Writes a changed subtitle document back into the bytes of its file, replacing just the parts
 * that differ. The file is read in two ways: as a track, to learn which line came from which
 * caption, and as raw text, to learn where captions, times and words stand. Caption numbers join
 * the two. The steps first collect replacements, new times and captions to drop; one pass at the
 * end then builds the text. The outcome is read back before it is returned, and where letters were
 * the trouble, a second patch starts from the same file in UTF-8.
 */
#include "subtitles/SubtitlePatching.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/CodePage.h"
#include "subtitles/CaptionWords.h"
#include "subtitles/ReadingBack.h"

#include <QRegularExpression>

#include <cmath>

namespace {

// A line of the document, and what the file says of it.
struct TLine {
    // Points into `lists`, as `Was` points into `source`. Neither may gain or lose lines once
    // FindLines has stored these addresses.
    const TCaptionLine* Is;
    size_t Class, Index;
    int64_t Start, End;                // ms, from now on
    const TCaptionLine* Was = nullptr; // null: it is new
    bool HasMoved = false, HasOtherEnd = false, HasOtherClass = false;
    std::vector<size_t> Captions {}; // several are the rows of a line of lyrics
};

// `Spot` counts in `raw`. A spot of size 0 inserts without taking anything out, and `Start` then
// orders several insertions at one place.
struct TChange {
    TFileSpot Spot;
    QString Words;
    int64_t Start = 0; // of a new caption
};

// What a caption says of a line: of lyrics, one row, and the last one also those that the file lacks.
std::optional<TCaptionLine> RowOf(const TCaptionLine& line, const TFileCaption& caption)
{
    // Rows are parted by "\r". A row that the line lacks gives nothing: indexOf returns -1, so
    // `from` becomes 0.
    qsizetype from = 0;
    for (int row = 0; row < caption.Row; row++) {
        from = line.Text.indexOf(u'\r', from) + 1;
        if (from == 0)
            return {};
    }
    // With "a\rb\rc", row 1 begins at 2 and ends at 3, which gives "b". If the file has no further
    // row, it gives "b\rc", so that no words are lost.
    const qsizetype end = caption.IsLastRow ? -1 : line.Text.indexOf(u'\r', from),
                    to = end < 0 ? line.Text.size() : end;
    // Styles are cut at the same positions as the text, so there must be one for each character.
    return TCaptionLine { .Text = line.Text.sliced(from, to - from),
        .Styles = { line.Styles.begin() + from, line.Styles.begin() + to } };
}

class TPatch {
public:
    // Members are initialised in the order of their declaration, not of this list: encoding, text
    // and raw, line end, format, places. Each needs earlier ones, so moving a declaration can
    // break this. The document is held by reference and must outlive the patch.
    TPatch(const TSubtitleTrack& document, QByteArrayView file, int shift)
        : document(document)
        , shift(shift)
        , encoding(EncodingOfSubtitle(file, document.CodePage))
        , text(TextInEncoding(file, encoding))
        , raw(RawOf(file, encoding))
        , lineEnd(raw.contains(u"\r\n") ? "\r\n" : "\n")
        , format(FormatOf(text))
        , places(format.FindPlaces(raw, document.FrameRate))
        , goes(places.Captions.size())
        , words(format, encoding, lineEnd)
    {
    }

    // To be called once for each patch, since changes and new times pile up in the members. An
    // unchanged document skips the search for lines and may still get other times, by its offsets,
    // its scale or `shift`.
    std::optional<QByteArray> Result()
    {
        // ClassNamed falls back on index 0, so there must be at least one class from here on.
        if (lists.empty())
            return {};
        ReadFile();
        if (document.IsChanged()) {
            FindLines();
            if (!std::ranges::all_of(lines, [this](const std::vector<TLine>& list) { return TakeLines(list); }))
                return {};
        }
        // Dropping has to come before the times. Where a caption begins with its time, both
        // changes have the same place; the sort is stable, so the one that was added first wins
        // and the time inside is skipped.
        DropCaptions();
        WriteTimes();
        const QString patched = Patched();
        if (format.HasOwnCodes && patched.contains("</") && !raw.contains("</")) // a tag would be the file's first
            return {};
        const QByteArray bytes = BytesOf(patched, encoding);
        return SaysTheSame(bytes) ? std::optional(bytes) : std::nullopt;
    }

    // The same file in UTF-8, where its own encoding can't hold the new words. Nothing: that isn't why, or it would
    // lose others.
    std::optional<QByteArray> InUtf8(QByteArrayView file) const
    {
        // Holds only after Result, which leaves `LackLetters` behind. Text that gives back the
        // very bytes of the file lost nothing when it was decoded. The mark in front makes the
        // next patch read the bytes as UTF-8, whatever code page the document names.
        return words.LackLetters && BytesInCodePage(text, encoding) == file
            ? std::optional("\xEF\xBB\xBF" + text.toUtf8())
            : std::nullopt;
    }

private:
    // ---- what has become of the file's lines ----------------------------------------------------------

    int64_t Shown(int64_t ms, const TCaptionClassList& list) const
    {
        return std::max<int64_t>(0, ms + list.Offset + shift);
    }

    static size_t ClassNamed(const std::vector<TCaptionClassList>& lists, const QString& name)
    {
        // An unknown or empty name gives the first class, unless a class has that name. Callers
        // index with the result unchecked.
        const auto found = std::ranges::find_if(
            lists, [&](const auto& list) { return list.Name.compare(name, Qt::CaseInsensitive) == 0; });
        return found == lists.end() ? 0 : size_t(found - lists.begin());
    }

    // A time of the file, as the document shows it where nobody has moved the line.
    int64_t Seen(int64_t ms, const QString& className) const
    {
        const TCaptionClassList& list = lists[ClassNamed(lists, className)];
        // Where the offsets cancel out, such as 500, -500 and a shift of 0, the very number comes
        // back, so WriteTimes leaves that time as it was written.
        if (document.TimeScale == 1 && document.FileOffset + list.Offset + shift == 0)
            return ms;
        return Shown(ScaledTime(ms + document.FileOffset, document.TimeScale), list);
    }

    int64_t EndOf(const std::vector<TCaptionLine>& list, size_t index) const
    {
        const TCaptionLine& line = list[index];
        // One unit, rounded up: with units of 41.7 ms it is 42 ms, so start and end can't round to
        // the same count of units.
        const int64_t shortest = format.HasCues ? 2 : std::llround(std::ceil(places.Unit())); // that lasts at all
        if (line.Duration < 1)
            return EndOfCaption(list, index);
        return std::max(
            format.HasCues ? EndOfCaption(list, index) : int64_t(line.Start) + line.Duration, line.Start + shortest);
    }

    void ReadFile()
    {
        // `was` keeps pointers into `source` from here on, so this is the one time that it may be
        // filled.
        ReadAs(document, text, source);
        for (const TCaptionClassList& list : source.Classes) {
            for (size_t i = 0; i < list.Lines.size(); i++)
                was.insert(list.Lines[i].Caption, { &list, i });
        }
        // A document line with the number 0 thus finds no old line and counts as new.
        was.remove(0);
        // `newTimes` runs parallel to `places.Times`. All times first get the offset of the
        // fallback class; the loop below puts in that of the caption's own class. A time that no
        // caption uses keeps the first value.
        for (const TFileTime& time : places.Times)
            newTimes.push_back(Seen(time.Ms, {}));
        for (size_t i = 0; i < places.Captions.size(); i++) {
            const TFileCaption& caption = places.Captions[i];
            captions[caption.Number].push_back(i);
            saysEnds |= caption.End >= 0;
            for (const int time : { caption.Start, caption.End }) {
                if (time >= 0)
                    newTimes[size_t(time)] = Seen(places.Times[size_t(time)].Ms, caption.Class);
            }
        }
    }

    // Each line of the document has kept the caption that it was read from.
    void FindLines()
    {
        const int64_t shortest = format.HasCues ? 2 : std::llround(std::ceil(places.Unit()));
        for (size_t index = 0; index < lists.size(); index++) {
            TCaptionClassList& list = lists[index];
            // Pauses are added and removed before addresses of lines are taken, as both would make
            // those invalid.
            if (format.Blank)
                SetPauses(list.Lines);
            const std::vector<int64_t> starts = StartsInFile(list, shift, format, places.Unit());
            std::vector<TLine>& found = lines.emplace_back();
            for (size_t i = 0; i < starts.size(); i++) {
                found.push_back({ &list.Lines[i], index, i, starts[i], Shown(EndOf(list.Lines, i), list) });
                TLine& line = found.back();
                // The start comes from StartsInFile, the end from the line itself. The end is
                // pushed back where the two would come too close.
                if (line.Is->Duration > 0) // it lasts at all
                    line.End = std::max<int64_t>(line.End, line.Start + shortest);
                const int number = document.CaptionInSource(*line.Is);
                const auto [old, place] = was.value(number);
                if (!old)
                    continue;
                line.Was = &old->Lines[place];
                line.HasOtherClass = lists.size() > 1 && ClassNamed(lists, old->Name) != index;
                // One millisecond of rounding is no move: 5001 against 5000 stays, 5002 has moved.
                // A line in another class counts as moved even at the same time.
                line.HasMoved = line.HasOtherClass || std::abs(line.Start - Seen(line.Was->Start, old->Name)) > 1;
                line.HasOtherEnd = std::abs(line.End - Seen(EndOf(old->Lines, place), old->Name)) > 1;
                line.Captions = captions.value(number);
            }
        }
        // Filled in a loop of its own, once all the lists are complete, because push_back above
        // may still move the elements.
        lineOf.resize(goes.size());
        for (const std::vector<TLine>& list : lines) {
            for (const TLine& line : list) {
                for (const size_t caption : line.Captions)
                    lineOf[caption] = &line;
            }
        }
        // Captions that were read are given up at first, and Change takes back those that stay.
        // Captions that weren't read remain in the file, apart from pauses that DropCaptions
        // finds.
        for (size_t i = 0; i < goes.size(); i++)
            goes[i] = was.contains(places.Captions[i].Number); // until it is written
        if (std::ranges::none_of(lineOf, [](const TLine* line) { return line != nullptr; }))
            count = 0; // all are new, as in a file that was made from nothing
    }

    // Where captions don't say their ends, a pause does, unless another line follows at once.
    void SetPauses(std::vector<TCaptionLine>& list) const
    {
        // Goes backwards, so that adding or removing a line doesn't shift those still to come. A
        // line from 1000 that lasts 2000 gets a blank one at 3000 if it is the last, or if the
        // next begins at least `FollowsAtOnce` later.
        for (size_t i = list.size(); i-- > 0;) {
            const auto own = captions.value(document.CaptionInSource(list[i]));
            const bool saysEnd = own.empty() ? saysEnds : places.Captions[own[0]].End >= 0;
            const int64_t end = int64_t(list[i].Start) + list[i].Duration;
            if (own.empty() && IsShortPause(list, i))
                list.erase(list.begin() + ptrdiff_t(i));
            else if (!list[i].IsBlank() && !saysEnd && list[i].Duration > 0
                && (i + 1 == list.size() || list[i + 1].Start >= end + FollowsAtOnce))
                list.insert(list.begin() + ptrdiff_t(i) + 1, { .Start = int(end) });
        }
    }

    // ---- what changes in the file ---------------------------------------------------------------------

    bool TakeLines(const std::vector<TLine>& list)
    {
        // With captions 0, 1 and 2, of which 1 has moved, this holds 0, 2, 2 and SIZE_MAX. The
        // extra element lets the last line look ahead too, and sets it no limit.
        std::vector<size_t> next(list.size() + 1, SIZE_MAX); // the caption of the next line that nobody has moved
        for (size_t i = list.size(); i-- > 0;)
            next[i] = list[i].Captions.empty() || list[i].HasMoved ? next[i + 1] : list[i].Captions.front();
        size_t behind = 0; // so many captions
        for (const TLine& line : list) {
            const std::vector<size_t>& own = line.Captions;
            if (own.empty() && (line.Was || (line.Is->IsBlank() && !format.Blank)))
                continue; // it can't be changed there, or isn't written
            // A moved line may stay while its caption lies between its neighbours. If the line of
            // caption 2 now comes before that of caption 0, `next` says 0, and 2 > 0 means that it
            // has passed others. If that of caption 0 comes last, `behind` is 3, and 0 < 3 says so
            // too.
            const bool hasPassedOthers =
                !own.empty() && line.HasMoved && (own.front() < behind || own.front() > next[line.Index + 1]);
            // A line that can't stay is written anew, while its old captions keep their `goes` and
            // are dropped later. Together that makes a move.
            const bool stays = !own.empty() && !hasPassedOthers && !line.HasOtherClass && !LeavesOthers(line);
            if (!stays && IsWithinPause(lists[line.Class].Lines, line.Index))
                continue;
            if (!(stays ? Change(line) : Insert(line, behind)))
                return false;
            // Inserted lines don't count here, since `behind` speaks of captions that the file
            // already has.
            if (stays)
                behind = own.back() + 1;
        }
        return true;
    }

    // Several languages may share a time in the file, and times of lyrics their words. What differs leaves the others.
    bool LeavesOthers(const TLine& line) const
    {
        // Two languages share the time 5000. If one line moves to 6000 alone, it must leave, or it
        // would take the other along. If both move to 6000, they stay, and the shared time is
        // rewritten once.
        const bool hasOtherEnd = line.HasOtherEnd && places.Captions[line.Captions[0]].End >= 0;
        const auto differs = [&](size_t caption) {
            const TLine* other = lineOf[caption];
            // A caption whose line has gone holds nobody back.
            return other
                && (!format.HasClasses ? !other->Is->SaysTheSameAs(*line.Is)
                                       : std::abs(other->Start - line.Start) > 1
                            || (hasOtherEnd && std::abs(other->End - line.End) > 1));
        };
        const bool hasChanged = format.HasClasses ? line.HasMoved || hasOtherEnd : !line.Is->SaysTheSameAs(*line.Was);
        return hasChanged && std::ranges::any_of(line.Captions, [&](size_t own) {
            return std::ranges::any_of(SharingWith(own), differs);
        });
    }

    // Takes the unbroken run of neighbours around the caption. Callers use front() and back()
    // unchecked, which relies on a caption sharing with itself.
    std::vector<size_t> SharingWith(size_t caption) const // and itself
    {
        const std::vector<TFileCaption>& all = places.Captions;
        std::vector<size_t> sharing;
        size_t i = caption;
        while (i > 0 && all[i - 1].Shares(all[caption]))
            i--;
        for (; i < all.size() && all[i].Shares(all[caption]); i++)
            sharing.push_back(i);
        return sharing;
    }

    // Edits the captions in place, row by row, and records just what differs, so that the rest
    // keeps its bytes. False gives up the whole patch.
    bool Change(const TLine& line)
    {
        for (const size_t index : line.Captions) {
            const TFileCaption& caption = places.Captions[index];
            const auto is = RowOf(*line.Is, caption), before = RowOf(*line.Was, caption);
            if (!is || !before)
                continue;
            // A row that is lacking was skipped above and keeps its `goes`, so DropCaptions takes
            // its caption out.
            goes[index] = false;
            // The time is noted and not yet replaced, because captions that share it would
            // otherwise each add a change for the same spot.
            if (line.HasMoved)
                newTimes[size_t(caption.Start)] = line.Start;
            if (line.HasOtherEnd && caption.End >= 0)
                newTimes[size_t(caption.End)] = line.End;
            if (is->SaysTheSameAs(*before))
                continue;
            if (format.HasPlaceInCue && is->Place() != before->Place())
                Replace(caption.Settings, WithPlace(PartOf(raw, caption.Settings).toString(), *is));
            const auto changed = format.Blank && is->IsBlank()
                ? std::optional(QString(format.Blank))
                : words.Changed(*is, *before, PartOf(raw, caption.Text), TimeLikeOthers(line.Start));
            if (!changed)
                return false;
            Replace(caption.Text, *changed);
        }
        return true;
    }

    // A new line, or one that leaves its old place.
    bool Insert(const TLine& line, size_t behind)
    {
        // A new caption is modelled on those in the file: its place, its class and the look of its
        // clock come from them. With none, there is nothing to go by.
        if (places.Captions.empty() || !format.Caption)
            return false;
        // The words of several rows stand in several places, so such a line is composed anew, like
        // one without an old caption.
        const TFileCaption* old = line.Captions.size() == 1 ? &places.Captions[line.Captions[0]] : nullptr;
        const QStringView oldWords = old ? PartOf(raw, old->Text) : QStringView();
        const QString clock = TimeLikeOthers(line.Start);
        const auto isRead = [this](const TFileCaption& caption) { return was.contains(caption.Number); };
        const auto like = std::ranges::find_if(places.Captions, isRead); // others may be of a language without words
        const QString& classInFile = (old ? *old : like != places.Captions.end() ? *like : places.Captions[0]).Class;
        const bool isOnlyClass = lists.size() == 1 && source.GetClassCount() == 1; // the file's name may have named it
        // Unchanged words are copied as they stand in the file, with their codes. `Was` is set
        // wherever `old` is, since FindLines gives captions only to lines that it has matched.
        const auto written = old && line.Is->SaysTheSameAs(*line.Was) ? std::optional(oldWords.toString())
            : line.Is->IsBlank()                                      ? std::optional(QString(format.Blank))
            : old ? words.Changed(*line.Is, *line.Was, oldWords, clock)
                  : words.New(*line.Is, clock);
        if (!written)
            return false;
        QString settings = old ? PartOf(raw, old->Settings).toString() : QString();
        if (format.HasPlaceInCue && (!old || line.Is->Place() != line.Was->Place()))
            settings = WithPlace(settings, *line.Is);
        const std::vector<TLine>& list = lines[line.Class];
        // A line from 1000 to 3000 overlaps one that starts at 2500, but not one at 2999. An
        // overlapping line needs its end written, as the start of the next one doesn't tell it.
        const bool overlaps = (line.Index + 1 < list.size() && list[line.Index + 1].Start < line.End - 1)
            || (line.Index > 0 && list[line.Index - 1].End > line.Start + 1);
        const bool saysEnd = format.HasCues || (line.Is->Duration > 0 && (overlaps || saysEnds));

        const size_t place = PlaceFor(line, behind);
        // At the very top, the new caption goes right before the first one, and what stands above
        // that, such as a header, stays above.
        const TFileSpot above =
            place > 0 ? places.Captions[place - 1].Whole : TFileSpot { places.Captions[0].Whole.At, 0 };
        const QStringView before = QStringView(raw).first(above.At + above.Size);
        // Cues are parted by an empty line. After "text\n" one line end is added, after "text"
        // two, and after an empty line none.
        const bool endsLine = before.isEmpty() || before.endsWith(u'\n') || before.endsWith(u'\r'),
                   endsCue = before.isEmpty() || before.endsWith(lineEnd + lineEnd);
        // Numbers go on from the count of captions: in a file of 12 the first new one is 13, and
        // the old ones aren't renumbered. Where no old line is left, they begin at 1.
        changes.push_back({ { before.size(), 0 },
            (endsLine ? QString() : lineEnd) + (format.HasCues && !endsCue ? lineEnd : QString())
                + format.Caption({ .Start = line.Start,
                    .End = saysEnd ? std::optional(line.End) : std::nullopt,
                    .Number = ++count,
                    .Class = isOnlyClass && !classInFile.isEmpty() ? classInFile : lists[line.Class].Name,
                    .Words = *written,
                    .Settings = settings,
                    .Clock = clock,
                    .EndClock = TimeLikeOthers(line.End),
                    .LineEnd = lineEnd,
                    .HasSquareBrackets = QStringView(raw).first(places.Times.front().At).endsWith(u'[') }),
            line.Start });
        return true;
    }

    // Behind so many captions, and those of other languages that begin earlier. Those that share a time stay together.
    size_t PlaceFor(const TLine& line, size_t behind) const
    {
        const std::vector<TFileCaption>& all = places.Captions;
        // Later lines of the same class haven't been through Change yet, so `newTimes` may hold
        // their old times. That is why `isLater` goes by their order instead.
        const auto startOf = [&](size_t caption) { return newTimes[size_t(all[caption].Start)]; };
        const auto isLater = [&](size_t caption) {
            const TLine* other = lineOf[caption];
            return other && other->Class == line.Class && other->Index > line.Index;
        };
        while (behind < all.size()) {
            const std::vector<size_t> sharing = SharingWith(behind);
            // Stops only at the beginning of a run that shares a time. For a line at 5000 with
            // `behind` 2, where 2 and 3 share 4000 and 4 is at 6000, the answer is 4. A start
            // earlier than that of the run before also stops it, as times begin anew there.
            if (sharing.front() == behind
                && (startOf(behind) > line.Start
                    || (behind > 0 && startOf(behind) < startOf(SharingWith(behind - 1).front()))
                    || std::ranges::any_of(sharing, isLater)))
                break;
            behind = sharing.back() + 1;
        }
        return behind;
    }

    static QString WithPlace(QString settings, const TCaptionLine& line)
    {
        // Other settings stay: " line:90% align:left" becomes " align:left", and with place 8 "
        // align:left line:0".
        static const QRegularExpression place("\\s+line:\\S+");
        return settings.remove(place) + (line.Place() == 8 ? " line:0" : "");
    }

    // Those whose lines have gone.
    void DropCaptions()
    {
        // All decisions are made before the first cut, because IsAlone asks whether the others
        // that share the place go too.
        for (size_t i = 0; i < goes.size(); i++) {
            const TFileCaption& caption = places.Captions[i];
            goes[i] =
                goes[i] || (format.Blank && !was.empty() && !was.contains(caption.Number) && WouldBeRead(caption));
        }
        for (size_t i = 0; i < goes.size(); i++) {
            if (!goes[i])
                continue;
            // While one that shares with it stays, just the caption's own part is cut. If all go,
            // each cuts its whole, and Patched skips a cut that begins where an earlier one has
            // already been.
            TFileSpot spot = IsAlone(i) ? places.Captions[i].Whole : places.Captions[i].Own;
            const auto isLineEnd = [this](qsizetype at) { return raw[at] == u'\n' || raw[at] == u'\r'; };
            while (format.HasClasses && spot.At > 0 && !isLineEnd(spot.At - 1) && spot.Size > 0
                && isLineEnd(spot.At + spot.Size - 1))
                spot.Size--; // another one's line goes on being one
            Replace(spot, {});
        }
    }

    bool IsAlone(size_t caption) const
    {
        return std::ranges::all_of(SharingWith(caption), [&](size_t other) { return other == caption || goes[other]; });
    }

    // A pause isn't read where another line follows at once. It goes when that one does, or moves.
    bool WouldBeRead(const TFileCaption& caption) const
    {
        static const QRegularExpression blank("<[^<>]*>|&nbsp;?", QRegularExpression::CaseInsensitiveOption);
        if (!TrimBlanks(PartOf(raw, caption.Text).toString().remove(blank)).isEmpty())
            return false;
        // Looks for the first line that was read at or after the time of the pause; the search
        // needs the lines in order of their starts.
        const int64_t written = places.Times[size_t(caption.Start)].Ms, start = newTimes[size_t(caption.Start)];
        const std::vector<TCaptionLine>& read = source.Classes[ClassNamed(source.Classes, caption.Class)].Lines;
        const auto next = std::ranges::lower_bound(read, written, {}, &TCaptionLine::Start);
        if (next == read.end() || next->Start - written >= FollowsAtOnce)
            return false; // it never is: what other languages say at that time hides it
        // The pause itself may have been moved through a time that it shares, or a time scale may
        // have widened the gap to the next line. Either would bring it to light.
        if (start != Seen(written, caption.Class) || Seen(next->Start, caption.Class) - start >= FollowsAtOnce)
            return true;
        // Must come before `lineOf` is used, which is filled only for a changed document.
        if (!document.IsChanged())
            return false;
        const auto own = captions.value(next->Caption);
        const TLine* line = own.empty() ? nullptr : lineOf[own[0]];
        const TCaptionClassList& list = lists[ClassNamed(lists, caption.Class)];
        // Offset and shift are taken off again, as the document's own lines are without them. The
        // -1 finds the line that comes before the pause and not one at the same time.
        const int before = TSubtitleTrack::FindLine(start - list.Offset - shift - 1, list.Lines);
        const bool followsPause = before >= 0 && list.Lines[size_t(before)].IsBlank()
            && start - Shown(list.Lines[size_t(before)].Start, list) < FollowsAtOnce;
        return followsPause || (!own.empty() && (!line || line->HasMoved));
    }

    // ---- the new file ---------------------------------------------------------------------------------

    QString TimeLike(const TFileTime& time, int64_t ms) const
    {
        // Times that aren't clocks are counts of units: 5000 ms in units of 40 ms is written as
        // 125.
        return time.IsClock ? ClockLike(PartOf(raw, time), ms, format.HasCues)
                            : QString::number(std::llround(double(ms) / time.Unit));
    }
    QString TimeLikeOthers(int64_t ms) const { return TimeLike(places.Times.front(), ms); }

    void WriteTimes()
    {
        // Equal times are left alone and so keep their spelling. Times within dropped captions may
        // be replaced here as well, but Patched passes over those.
        for (size_t i = 0; i < newTimes.size(); i++) {
            if (newTimes[i] != places.Times[i].Ms)
                Replace(places.Times[i], TimeLike(places.Times[i], newTimes[i]));
        }
    }

    void Replace(const TFileSpot& spot, const QString& text) { changes.push_back({ spot, text }); }

    QString Patched()
    {
        // At one place, insertions come first, ordered by their start, and then what replaces
        // something.
        std::ranges::stable_sort(changes, {}, // new captions stand before one that goes
            [](const TChange& change) { return std::tuple(change.Spot.At, change.Spot.Size > 0, change.Start); });
        QString patched;
        patched.reserve(raw.size() + 1024);
        qsizetype done = 0;
        for (const auto& [spot, text, start] : changes) {
            // After a cut from 100 to 150, a change at 110 is skipped, while one at 150 still
            // counts.
            if (spot.At < done) // inside of a caption that has gone
                continue;
            patched += QStringView(raw).sliced(done, spot.At - done);
            patched += text;
            done = spot.At + spot.Size;
        }
        return patched += QStringView(raw).sliced(done);
    }

    // Times are written in many ways, and a format may lack a colour. Only the lines tell.
    bool SaysTheSame(QByteArrayView bytes)
    {
        // The changed bytes may be taken for another encoding than the old ones. That matters only
        // if the text then differs, and it is marked as a lack of letters, so that UTF-8 gets its
        // try.
        const QByteArray taken = EncodingOfSubtitle(bytes, document.CodePage); // the new letters may mislead a reader
        words.LackLetters = taken != encoding && TextInEncoding(bytes, taken) != TextInEncoding(bytes, encoding);
        return !words.LackLetters && CaptionsIn(document, bytes, shift);
    }

    const TSubtitleTrack& document;
    const int shift;

    // The file.
    const QByteArray encoding;
    // Spots are positions in `raw`, never in `text`, which serves for reading the lines.
    const QString text, raw, lineEnd;
    const TTextFormat format;
    const TFilePlaces places;
    bool saysEnds = false; // of its captions
    // Has to stand before `source`, which is given a reference to it, and is thus also destroyed
    // after it.
    std::recursive_mutex ownLock;
    TSubtitleTrack source { ownLock }; // as it is read

    // By the numbers of captions.
    QHash<int, std::pair<const TCaptionClassList*, size_t>> was; // the file's lines
    QHash<int, std::vector<size_t>> captions;

    // The document, as it is to be written.
    std::vector<TCaptionClassList> lists = document.Classes;
    // Elements point into `lists` and `source`, and `lineOf` points into them, so this mustn't
    // grow after FindLines.
    std::vector<std::vector<TLine>> lines;
    std::vector<const TLine*> lineOf; // each caption; null: it has gone, or wasn't read

    std::vector<bool> goes;        // of the captions
    std::vector<int64_t> newTimes; // ms
    std::vector<TChange> changes;
    size_t count = places.Captions.size(); // and new ones
    TCaptionWords words;
};

} // namespace

std::optional<QByteArray> PatchedSubtitles(const TSubtitleTrack& document, QByteArrayView file, int shift)
{
    // Who takes changes back after they were saved also wants what isn't shown, such as codes.
    if (document.IsChanged() && document.Before) {
        // The copy has its `Before` taken out, so the call below can't come back here. It patches
        // the bytes from before the changes, and `file` is left aside.
        TSubtitleTrack lines = document;
        const TFileBefore before = *std::exchange(lines.Before, {});
        lines.Moved = before.Moved;
        return PatchedSubtitles(lines, before.Bytes, shift);
    }
    TPatch patch(document, file, shift);
    if (const auto patched = patch.Result())
        return patched;
    const auto inUtf8 = patch.InUtf8(file);
    // The second patch begins afresh with the UTF-8 bytes, as the first has used up its members.
    // If it fails as well, there is no third.
    return inUtf8 ? TPatch(document, *inUtf8, shift).Result() : std::nullopt;
}
