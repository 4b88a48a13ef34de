#include "subtitles/LineEditing.h"

#include "subtitles/SubtitleSaving.h"

#include <QTextBoundaryFinder>

#include <numeric>

namespace {

std::vector<TCaptionLine>& LinesToChange(TSubtitleTrack& document, int classIndex)
{
    document.HasChanged();
    return document.Classes[size_t(classIndex)].Lines;
}

// ---- neighbours -----------------------------------------------------------------------------------

constexpr int mostTogether = 100; // lines that stand at once begin so near to each other
constexpr int usualLength = 5000; // ms, of a line that is added where the others say their ends
constexpr int unused = -1;        // the duration of an empty row in a line's time: it ends nothing, and isn't saved

bool IsBlank(const TCaptionLine& line) { return QStringView(line.Text).trimmed().isEmpty(); }
bool IsUnused(const TCaptionLine& line) { return line.Duration == unused && IsBlank(line); }
bool HasEnd(const TCaptionLine& line) { return line.Duration >= 1; } // of its own; else the next one ends it
int64_t EndOf(const TCaptionLine& line) { return int64_t(line.Start) + line.Duration; }
int PlaceOf(const TCaptionLine& line) { return line.Styles.empty() ? 0 : line.Styles.front().Place(); }
void EndAt(TCaptionLine& line, int64_t end) { line.Duration = int(std::max<int64_t>(1, end - line.Start)); }

// One above the other: two speakers, or a sign and what is said meanwhile.
bool StandTogether(const TCaptionLine& a, const TCaptionLine& b)
{
    return &a != &b && !IsBlank(a) && !IsBlank(b) && PlaceOf(a) == PlaceOf(b) && a.Start + 1 < EndOf(b)
        && b.Start + 1 < EndOf(a);
}

// The line that lasts until this one begins, but for a gap below so many ms; -1: none does, or a line beside this one
// would be covered, had it more time.
int LineUntil(const std::vector<TCaptionLine>& lines, int index, int gapBelow)
{
    const TCaptionLine& next = lines[size_t(index)];
    for (int i = index - 1; i >= std::max(0, index - mostTogether); i--) {
        const TCaptionLine& line = lines[size_t(i)];
        const int64_t gap = next.Start - EndOf(line);
        const auto isInItsWay = [&](const TCaptionLine& other) {
            return other.Start <= next.Start + 1 && StandTogether(other, next) && !StandTogether(other, line);
        };
        if (!IsBlank(line) && (IsBlank(next) || PlaceOf(line) == PlaceOf(next))
            && (HasEnd(line) ? gap >= -1 && gap < gapBelow : i == index - 1) && std::ranges::none_of(lines, isInItsWay))
            return i;
    }
    return -1;
}

// The line in whose time another would begin, unless others stand beside it already.
int LineAround(const std::vector<TCaptionLine>& lines, const TCaptionLine& added)
{
    const int last = TSubtitleTrack::FindLine(int64_t(added.Start) - 1, lines);
    for (int i = last; i >= std::max(0, last - mostTogether); i--) {
        const TCaptionLine& line = lines[size_t(i)];
        const auto isBeside = [&](const TCaptionLine& other) {
            return other.Start > line.Start && StandTogether(line, other);
        };
        if (!IsBlank(line) && PlaceOf(line) == PlaceOf(added) && added.Start + 1 < EndOf(line)
            && std::ranges::none_of(lines, isBeside))
            return i;
    }
    return -1;
}

// The next one is blank, and is there for this one's end.
bool IsEndedByNext(const std::vector<TCaptionLine>& lines, int index)
{
    const TCaptionLine& line = lines[size_t(index)];
    const TCaptionLine* next = index + 1 < std::ssize(lines) ? &line + 1 : nullptr;
    return next && IsBlank(*next) && !IsBlank(line) && (!HasEnd(line) || std::abs(next->Start - EndOf(line)) <= 1);
}

// It ends where the next one begins, or else by a blank one, where the others do.
void EndInTime(std::vector<TCaptionLine>& lines, int index, bool hasBlanks)
{
    TCaptionLine& line = lines[size_t(index)];
    auto next = lines.begin() + index + 1;
    while (next != lines.end() && IsBlank(*next) && next->Start < EndOf(line))
        next = lines.erase(next);
    if (next == lines.end() || next->Start >= EndOf(line) + FollowsAtOnce)
        lines.insert(next, size_t(hasBlanks), { .Start = int(EndOf(line)) });
    else if (next->Start < EndOf(line) && PlaceOf(*next) == PlaceOf(line))
        EndAt(line, next->Start - 1);
}

// A person inserts a line 1 ms behind another, and it gets that one's time with its first word.
bool IsInserted(const std::vector<TCaptionLine>& lines, int index)
{
    return index > 0 && !IsBlank(lines[size_t(index) - 1])
        && lines[size_t(index) - 1].Start + 1 == lines[size_t(index)].Start;
}

void TakeTime(TCaptionLine& line, TCaptionLine& before)
{
    if (line.Start >= EndOf(before))
        return;
    if (!HasEnd(line)) {
        EndAt(line, EndOf(before));
        line.TookTime = true;
    }
    EndAt(before, line.Start - 1);
}

// It leaves a pause, unless the line before gets its time, where they touched.
TCaptionLine TakeOut(std::vector<TCaptionLine>& lines, int index, bool isMerged)
{
    const bool hidesPrevious = IsInserted(lines, index) && lines[size_t(index) - 1].Duration <= 1,
               isEnded = IsEndedByNext(lines, index), hasBlanks = std::ranges::any_of(lines, IsBlank);
    const int before = hidesPrevious ? index - 1 : LineUntil(lines, index, FollowsAtOnce);
    const TCaptionLine line = std::move(lines[size_t(index)]);
    auto next = lines.erase(lines.begin() + index);
    if (IsBlank(line) || line.Start >= LyricsSyncBase)
        return line;
    if (before >= 0 && (isMerged || hidesPrevious)) {
        if (HasEnd(lines[size_t(before)]) && (HasEnd(line) || isEnded))
            EndAt(lines[size_t(before)], HasEnd(line) ? EndOf(line) : next->Start);
        return line;
    }
    if (isEnded)
        next = lines.erase(next);
    if (before >= 0 && HasEnd(lines[size_t(before)]))
        EndInTime(lines, before, hasBlanks);
    else if (before >= 0)
        lines.insert(next, { .Start = line.Start });
    return line;
}

QStringList WordsOf(const QString& text)
{
    QStringList words;
    QTextBoundaryFinder finder(QTextBoundaryFinder::Word, text);
    for (qsizetype from = 0, to = 0; (to = finder.toNextBoundary()) >= 0; from = to) {
        const QString word = text.sliced(from, to - from).toCaseFolded();
        if (std::ranges::any_of(word, [](QChar c) { return c.isLetterOrNumber(); }))
            words << word;
    }
    return words;
}

// A person has written the words of the second behind those of the first, and now removes it.
bool AreMerged(const TCaptionLine& first, const TCaptionLine& second)
{
    const QStringList all = WordsOf(first.Text), moved = WordsOf(second.Text);
    const auto found = std::ranges::search(all, moved);
    return !found.empty() && found.begin() != all.begin();
}

// The answer is the new index of each line.
std::vector<int> SortByStart(std::vector<TCaptionLine>& lines)
{
    std::vector<size_t> order(lines.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t index) { return lines[index].Start; });
    std::vector<int> moved(lines.size());
    std::vector<TCaptionLine> sorted;
    sorted.reserve(lines.size());
    for (const size_t index : order) {
        moved[index] = int(sorted.size());
        sorted.push_back(std::move(lines[index]));
    }
    lines = std::move(sorted);
    return moved;
}

template <class Item> void MoveItem(std::vector<Item>& items, int from, int to)
{
    if (std::min(from, to) < 0 || std::max(from, to) >= std::ssize(items))
        return;
    Item item = std::move(items[size_t(from)]);
    items.erase(items.begin() + from);
    items.insert(items.begin() + to, std::move(item));
}

} // namespace

const TCaptionLine* LineAt(const TSubtitleTrack& document, TLinePlace place)
{
    if (place.Class < 0 || place.Class >= document.GetClassCount())
        return nullptr;
    const auto& lines = document.Classes[size_t(place.Class)].Lines;
    return place.Line >= 0 && place.Line < std::ssize(lines) ? &lines[size_t(place.Line)] : nullptr;
}

TLinePlaces CombinedLines(const TSubtitleTrack& document)
{
    TLinePlaces places;
    for (int index = 0; index < document.GetClassCount(); index++) {
        for (int line = 0; line < std::ssize(document.Classes[size_t(index)].Lines); line++)
            places.push_back({ index, line });
    }
    std::ranges::stable_sort(places, [&](TLinePlace first, TLinePlace second) {
        const TCaptionLine &a = *LineAt(document, first), &b = *LineAt(document, second);
        return a.Start != b.Start ? a.Start < b.Start : a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
    });
    return places;
}

QString MarkupOfLine(const TCaptionLine& line) { return CaptionLineToSami(line.Text, line.Styles); }

// It is read in a document of its own: a half-typed tag touches no other line, and a long film costs no more.
void SetLineMarkup(TSubtitleTrack& document, TLinePlace place, const QString& markup, bool breakAtLineEnd)
{
    if (!LineAt(document, place))
        return;
    TSubtitleTrack scratch(SubtitleLock());
    scratch.CodePage = document.CodePage;
    scratch.Parser.InputLines = QStringList { "<SYNC Start=0><P Class=KRCC>" } + markup.split(u'\n');
    scratch.Parser.Parse(breakAtLineEnd);
    scratch.ParseSami();

    std::vector<TCaptionLine>& lines = LinesToChange(document, place.Class);
    TCaptionLine& line = lines[size_t(place.Line)];
    const bool wasUnused = IsUnused(line), isInserted = IsInserted(lines, place.Line);
    const int before = isInserted ? place.Line - 1
        : wasUnused               ? LineAround(lines, line)
        : line.TookTime           ? LineUntil(lines, place.Line, 2)
                                  : -1;
    line.Text.clear();
    line.Styles.clear();
    for (const TLinePlace read : CombinedLines(scratch)) {
        const TCaptionLine& part = *LineAt(scratch, read);
        if (!line.Text.isEmpty() && !part.Text.isEmpty()) {
            line.Text += u'\r';
            line.Styles.emplace_back();
        }
        line.Text += part.Text;
        line.Styles.insert(line.Styles.end(), part.Styles.begin(), part.Styles.end());
    }
    if (wasUnused && !IsBlank(line)) {
        line.Duration = 0;
        if (before >= 0)
            TakeTime(line, lines[size_t(before)]);
    } else if (before >= 0 && IsBlank(line) && HasEnd(line)
        && (line.TookTime || lines[size_t(before)].Duration == 1)) { // its only word has gone again
        EndAt(lines[size_t(before)], EndOf(line));
        line.Duration = unused;
        line.TookTime = false;
    }
}

std::shared_ptr<TSubtitleTrack> CopyToSave(const TSubtitleTrack& document)
{
    auto copy = std::make_shared<TSubtitleTrack>(document);
    for (TCaptionClassList& list : copy->Classes)
        std::erase_if(list.Lines, IsUnused);
    return copy;
}

TLinePlace InsertLine(TSubtitleTrack& document, int classIndex, TCaptionLine line, int ended)
{
    auto& lines = LinesToChange(document, classIndex);
    const int index = TSubtitleTrack::FindLine(line.Start, lines) + 1;
    if (ended < 0 || IsBlank(lines[size_t(ended)]))
        ended = LineAround(lines, line);
    if (ended < 0 && index > 0 && !HasEnd(lines[size_t(index) - 1]) && IsEndedByNext(lines, index - 1))
        ended = index - 1;
    if (ended >= 0 && IsBlank(line)) {
        if (TCaptionLine& before = lines[size_t(ended)]; !HasEnd(before))
            EndAt(before, index < std::ssize(lines) ? lines[size_t(index)].Start : before.Start + usualLength);
        line.Duration = unused;
    } else if (ended >= 0) {
        TakeTime(line, lines[size_t(ended)]);
    }
    const bool isInLongPause =
        index == std::ssize(lines) || int64_t(lines[size_t(index)].Start) - line.Start > usualLength;
    const bool needsEnd = isInLongPause && ended < 0 && !HasEnd(line) && std::ranges::any_of(lines, HasEnd);
    if (ended < 0 && !needsEnd && index > 0 && !HasEnd(line))
        line.TookTime = !IsBlank(lines[size_t(index) - 1]) && !HasEnd(lines[size_t(index) - 1]);
    lines.insert(lines.begin() + index, std::move(line));
    if (needsEnd) {
        lines[size_t(index)].Duration = usualLength;
        EndInTime(lines, index, std::ranges::any_of(lines, IsBlank));
    }
    return { classIndex, index };
}

TCaptionLine RemoveLine(TSubtitleTrack& document, TLinePlace place)
{
    if (!LineAt(document, place))
        return {};
    auto& lines = LinesToChange(document, place.Class);
    const TCaptionLine& line = lines[size_t(place.Line)];
    const int before = LineUntil(lines, place.Line, line.TookTime ? 2 : FollowsAtOnce);
    return TakeOut(lines, place.Line, before >= 0 && (line.TookTime || AreMerged(lines[size_t(before)], line)));
}

TLinePlace MoveLine(TSubtitleTrack& document, TLinePlace place, int start)
{
    if (!LineAt(document, place))
        return place;
    auto& lines = LinesToChange(document, place.Class);
    TCaptionLine& line = lines[size_t(place.Line)];
    if (IsUnused(line)) {
        lines.erase(lines.begin() + place.Line);
        return InsertLine(document, place.Class, { .Start = start });
    }
    line.TookTime = false;
    const bool isLast = place.Line + 1 == std::ssize(lines);
    const int64_t end = HasEnd(line) ? EndOf(line) : isLast ? INT32_MAX : lines[size_t(place.Line) + 1].Start;
    const int before = LineUntil(lines, place.Line, 2);
    const bool isEnd = before >= 0 && IsBlank(line) && !HasEnd(line); // of the line before
    const bool movesBorder = before >= 0 && (isEnd || HasEnd(lines[size_t(before)]) == HasEnd(line))
        && start > lines[size_t(before)].Start && start < end;
    const auto isBeside = [&](const TCaptionLine& other) { return StandTogether(line, other); };
    if (!movesBorder && line.Start < LyricsSyncBase && std::ranges::none_of(lines, isBeside)) {
        const bool hadEnd = HasEnd(line), hasBlanks = !hadEnd || std::ranges::any_of(lines, IsBlank);
        TCaptionLine moved = TakeOut(lines, place.Line, false);
        if (!hadEnd && !isLast)
            EndAt(moved, end);
        moved.Start = start;
        place = InsertLine(document, place.Class, std::move(moved));
        lines[size_t(place.Line)].TookTime = false;
        if (HasEnd(lines[size_t(place.Line)]))
            EndInTime(lines, place.Line, hasBlanks);
        if (!hadEnd && !IsUnused(lines[size_t(place.Line)])) // the next one has it
            lines[size_t(place.Line)].Duration = 0;
        return place;
    }
    if (movesBorder && isEnd && HasEnd(lines[size_t(before)])) {
        EndAt(lines[size_t(before)], start);
    } else if (movesBorder && HasEnd(line)) {
        EndAt(lines[size_t(before)], start - 1);
        line.Duration = int(end - start);
    }
    line.Start = start;
    return { place.Class, SortByStart(lines)[size_t(place.Line)] };
}

TLinePlace MoveToClass(TSubtitleTrack& document, TLinePlace place, int classIndex)
{
    if (!LineAt(document, place))
        return place;
    auto &from = LinesToChange(document, place.Class), &to = document.Classes[size_t(classIndex)].Lines;
    TCaptionLine line = std::move(from[size_t(place.Line)]);
    from.erase(from.begin() + place.Line);
    const int index = TSubtitleTrack::FindLine(line.Start, to) + 1;
    to.insert(to.begin() + index, std::move(line));
    return { classIndex, index };
}

TLinePlaces ShiftLines(TSubtitleTrack& document, const TLinePlaces& places, int64_t ms)
{
    TLinePlaces shifted;
    std::ranges::copy_if(places, std::back_inserter(shifted), [&](TLinePlace at) { return LineAt(document, at); });
    TLinePlaces withEnds = shifted;
    for (const TLinePlace place : shifted) {
        if (IsEndedByNext(document.Classes[size_t(place.Class)].Lines, place.Line))
            withEnds.push_back({ place.Class, place.Line + 1 });
    }
    std::ranges::sort(withEnds);
    withEnds.erase(std::ranges::unique(withEnds).begin(), withEnds.end());
    for (const TLinePlace place : withEnds) {
        if (int& start = LinesToChange(document, place.Class)[size_t(place.Line)].Start; start < LyricsSyncBase)
            start = ScaledTime(start + ms, 1);
    }
    std::vector<std::vector<int>> moved;
    for (TCaptionClassList& list : document.Classes)
        moved.push_back(SortByStart(list.Lines));
    for (TLinePlace& place : shifted)
        place.Line = moved[size_t(place.Class)][size_t(place.Line)];
    return shifted;
}

void MoveClass(TSubtitleTrack& document, int from, int to) { MoveItem(document.Classes, from, to); }

void MoveTrack(TSubtitleSet& set, int from, int to)
{
    TSubtitleDocuments tracks = set.Tracks;
    MoveItem(tracks, from, to);
    if (!tracks.front()->IsStream)
        set.Tracks = std::move(tracks);
}
