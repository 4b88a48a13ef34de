#include "subtitles/LineEditing.h"

#include "subtitles/SubtitleSaving.h"

#include <functional>
#include <set>

namespace {

using TLines = std::vector<TCaptionLine>; // of one class

TLines& LinesToChange(TSubtitleTrack& document, int classIndex)
{
    document.HasChanged();
    return document.Classes[size_t(classIndex)].Lines;
}

template <class Item> void MoveItem(std::vector<Item>& items, int from, int to)
{
    if (std::min(from, to) < 0 || std::max(from, to) >= std::ssize(items))
        return;
    Item item = std::move(items[size_t(from)]);
    items.erase(items.begin() + from);
    items.insert(items.begin() + to, std::move(item));
}

// ---- when a line is seen --------------------------------------------------------------------------

constexpr int mostTogether = 100;        // lines that stand at once begin so near to each other
constexpr int usualLength = 5000;        // ms, of a new line in a pause
constexpr int64_t never = INT64_MAX / 2; // the end of a last line that doesn't say its own; sums have room

bool IsPause(const TCaptionLine& line) { return line.IsBlank() && !line.IsEmptyRow; }
bool HasEnd(const TCaptionLine& line) { return line.Duration >= 1; }

// The next one that counts, or the one before.
int NextOf(const TLines& lines, int index, int by = 1)
{
    do
        index += by;
    while (index >= 0 && index < std::ssize(lines) && lines[size_t(index)].IsEmptyRow);
    return index;
}

int PauseBehind(const TLines& lines, int index) // -1: there is none
{
    const int next = NextOf(lines, index);
    return next < std::ssize(lines) && lines[size_t(next)].IsBlank() ? next : -1;
}

int64_t EndOf(const TLines& lines, int index)
{
    const TCaptionLine& line = lines[size_t(index)];
    const int next = NextOf(lines, index);
    return HasEnd(line)            ? int64_t(line.Start) + line.Duration
        : next < std::ssize(lines) ? lines[size_t(next)].Start
                                   : never;
}

// One of those from a place on stands above or below it: a second speaker, or a sign while others come and go. In
// careless files lines overlap for a moment.
bool HasCompany(const TLines& lines, int index, int from)
{
    const TCaptionLine& line = lines[size_t(index)];
    for (int i = std::max(0, from); i < std::ssize(lines) && lines[size_t(i)].Start < EndOf(lines, index); i++) {
        const TCaptionLine& other = lines[size_t(i)];
        const int64_t end = std::min(EndOf(lines, index), EndOf(lines, i));
        if (i != index && !other.IsBlank() && other.Place() == line.Place()
            && end - std::max(line.Start, other.Start) > FollowsAtOnce)
            return true;
    }
    return false;
}

// The latest line before `index` of which this holds, or -1.
int FindBefore(const TLines& lines, int index, const std::function<bool(int)>& holds)
{
    for (int i = index - 1; i >= std::max(0, index - mostTogether); i--) {
        if (!lines[size_t(i)].IsBlank() && holds(i))
            return i;
    }
    return -1;
}

// The line in whose time another would begin, or together with which, unless it has seen others come and go.
int LineAround(const TLines& lines, int start, int place)
{
    return FindBefore(lines, TSubtitleTrack::FindLine(start, lines) + 1, [&](int index) {
        return lines[size_t(index)].Place() == place && EndOf(lines, index) > int64_t(start) + 1
            && !HasCompany(lines, index, index + 1);
    });
}

// ---- changes of it --------------------------------------------------------------------------------

int Put(TLines& lines, TCaptionLine line)
{
    const int index = TSubtitleTrack::FindLine(line.Start, lines) + 1;
    lines.insert(lines.begin() + index, std::move(line));
    return index;
}

void SetOwnEnd(TCaptionLine& line, int64_t end)
{
    if (HasEnd(line))
        line.Duration = int(std::clamp<int64_t>(end - line.Start, 1, INT32_MAX));
}

// The pause behind it moves along. There is none where another line follows at once: it wouldn't be read again.
void SetEnd(TLines& lines, int index, int64_t end)
{
    const bool hasPauses = !HasEnd(lines[size_t(index)]) || std::ranges::any_of(lines, IsPause);
    SetOwnEnd(lines[size_t(index)], end);
    if (end >= LyricsSyncBase)
        return;
    TCaptionLine pause;
    if (const int old = PauseBehind(lines, index); old >= 0) {
        pause = std::move(lines[size_t(old)]);
        lines.erase(lines.begin() + old);
    }
    pause.Start = int(end);
    const int next = NextOf(lines, index);
    if (hasPauses && (next == std::ssize(lines) || lines[size_t(next)].Start >= end + FollowsAtOnce))
        Put(lines, std::move(pause));
}

// A blank line becomes this one. It ends the line in whose time it begins. Where it has no end yet, it gets the rest of
// that time, or the usual one.
void Fill(TLines& lines, int index, TCaptionLine line, std::optional<int64_t> end = {})
{
    const int around = LineAround(lines, line.Start, line.Place());
    if (!end && around >= 0) {
        end = EndOf(lines, around);
        line.Duration = HasEnd(lines[size_t(around)]);
    } else if (!end) {
        lines[size_t(index)].IsEmptyRow = true; // no pause of the others
        line.Duration = std::ranges::any_of(lines, [](const auto& other) { return HasEnd(other) && !other.IsBlank(); });
        end = HasEnd(line)                        ? int64_t(line.Start) + usualLength - 1
            : std::ranges::any_of(lines, IsPause) ? int64_t(line.Start) + usualLength
                                                  : never;
    }
    const auto endsIt = [&](const TCaptionLine& next) {
        return next.Start > line.Start && !next.IsBlank() && next.Place() == line.Place();
    };
    if (const auto next = std::find_if(lines.begin() + index, lines.end(), endsIt); next != lines.end())
        end = std::min<int64_t>(*end, next->Start - 1);
    if (around >= 0 && lines[size_t(around)].Start < line.Start)
        SetOwnEnd(lines[size_t(around)], int64_t(line.Start) - 1);
    line.IsEmptyRow = false;
    lines[size_t(index)] = std::move(line);
    SetEnd(lines, index, *end);
}

int PutWords(TLines& lines, const TCaptionLine& line, std::optional<int64_t> end = {})
{
    const int index = Put(lines, { .Start = line.Start, .IsEmptyRow = true });
    Fill(lines, index, line, end);
    return index;
}

void TakeOut(TLines& lines, int index, const TGetsTime& getsTime = {})
{
    const TCaptionLine line = lines[size_t(index)];
    const int joined = FindBefore(lines, index, [&](int before) {
        const int64_t gap = line.Start - EndOf(lines, before);
        return getsTime && std::abs(gap) < FollowsAtOnce && getsTime(before, gap);
    });
    const int before = joined >= 0 ? joined : NextOf(lines, index, -1);
    const int64_t end = before >= 0 ? EndOf(lines, joined >= 0 ? index : before) : 0;
    lines.erase(lines.begin() + index);
    if (line.IsBlank() && joined < 0)
        return;
    if (before >= 0 && !lines[size_t(before)].IsBlank())
        SetEnd(lines, before, end);
    else if (const int pause = PauseBehind(lines, index - 1); pause >= 0) // behind another
        lines.erase(lines.begin() + pause);
}

} // namespace

const TCaptionLine* LineAt(const TSubtitleTrack& document, TLinePlace place)
{
    if (place.Class < 0 || place.Class >= document.GetClassCount())
        return nullptr;
    const TLines& lines = document.Classes[size_t(place.Class)].Lines;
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
TCaptionLine LineOfMarkup(const TSubtitleTrack& document, const QString& markup, bool breakAtLineEnd)
{
    TSubtitleTrack scratch(SubtitleLock());
    scratch.CodePage = document.CodePage;
    scratch.Parser.InputLines = QStringList { "<SYNC Start=0><P Class=KRCC>" } + markup.split(u'\n');
    scratch.Parser.Parse(breakAtLineEnd);
    scratch.ParseSami();

    TCaptionLine line;
    for (const TLinePlace read : CombinedLines(scratch)) {
        const TCaptionLine& part = *LineAt(scratch, read);
        if (!line.Text.isEmpty() && !part.Text.isEmpty()) {
            line.Text += u'\r';
            line.Styles.emplace_back();
        }
        line.Text += part.Text;
        line.Styles.insert(line.Styles.end(), part.Styles.begin(), part.Styles.end());
    }
    return line;
}

TLinePlace InsertLine(TSubtitleTrack& document, int classIndex, const TCaptionLine& line)
{
    TLines& lines = LinesToChange(document, classIndex);
    if (!line.IsBlank())
        return { classIndex, PutWords(lines, line) };
    const int around = LineAround(lines, line.Start, line.Place());
    const bool endsIt = around >= 0 && lines[size_t(around)].Start < line.Start && !HasEnd(lines[size_t(around)])
        && PauseBehind(lines, around) < 0;
    return { classIndex, Put(lines, { .Start = line.Start, .IsEmptyRow = line.IsEmptyRow || !endsIt }) };
}

void SetWords(TSubtitleTrack& document, TLinePlace place, const TCaptionLine& words)
{
    TLines& lines = LinesToChange(document, place.Class);
    TCaptionLine line = lines[size_t(place.Line)];
    line.Text = words.Text;
    line.Styles = words.Styles;
    if (lines[size_t(place.Line)].IsBlank() && !line.IsBlank())
        Fill(lines, place.Line, line);
    else
        lines[size_t(place.Line)] = line;
}

void SetLineMarkup(TSubtitleTrack& document, TLinePlace place, const QString& markup, bool breakAtLineEnd)
{
    SetWords(document, place, LineOfMarkup(document, markup, breakAtLineEnd));
}

TLinePlace MoveLine(TSubtitleTrack& document, TLinePlace place, int start)
{
    TLines& lines = LinesToChange(document, place.Class);
    TCaptionLine line = lines[size_t(place.Line)];
    const int64_t end = EndOf(lines, place.Line);
    const bool isPause = IsPause(line),
               isFree = !line.IsBlank() && line.Start < LyricsSyncBase
        && !HasCompany(lines, place.Line, place.Line - mostTogether);
    const int before = FindBefore(lines, place.Line, [&](int index) {
        return (isPause || (isFree && lines[size_t(index)].Place() == line.Place()))
            && std::abs(EndOf(lines, index) - line.Start) <= 1;
    });
    const bool movesBorder = before >= 0 && lines[size_t(before)].Start < start && start < end;
    if (movesBorder) {
        SetOwnEnd(lines[size_t(before)], int64_t(start) - !isPause);
        SetOwnEnd(line, end - start + line.Start);
    } else if (isFree) {
        TakeOut(lines, place.Line);
        const int64_t length = end - line.Start;
        line.Start = start;
        return { place.Class, PutWords(lines, line, start + length) };
    }
    lines.erase(lines.begin() + place.Line);
    line.Start = start;
    return { place.Class, Put(lines, std::move(line)) };
}

TLinePlace MoveToClass(TSubtitleTrack& document, TLinePlace place, int classIndex)
{
    TLines &from = LinesToChange(document, place.Class), &to = document.Classes[size_t(classIndex)].Lines;
    const TCaptionLine line = from[size_t(place.Line)];
    const int64_t end = EndOf(from, place.Line);
    TakeOut(from, place.Line);
    return { classIndex, line.IsBlank() ? Put(to, line) : PutWords(to, line, end) };
}

TLinePlaces ShiftLines(TSubtitleTrack& document, const TLinePlaces& places, int64_t ms)
{
    const std::set<TLinePlace> chosen(places.begin(), places.end());
    TLinePlaces shifted;
    for (int index = 0; index < document.GetClassCount(); index++) {
        TLines& lines = LinesToChange(document, index);
        std::vector<std::pair<TCaptionLine, bool>> all; // true: it was chosen
        int pause = -1;
        for (int i = 0; i < std::ssize(lines); i++) {
            const bool isChosen = chosen.contains({ index, i });
            if (isChosen && !lines[size_t(i)].IsBlank())
                pause = PauseBehind(lines, i);
            all.emplace_back(lines[size_t(i)], isChosen);
            if (int& start = all.back().first.Start; (isChosen || i == pause) && start < LyricsSyncBase)
                start = ScaledTime(start + ms, 1);
        }
        std::ranges::stable_sort(all, {}, [](const auto& line) { return line.first.Start; });
        for (int i = 0; i < std::ssize(lines); i++) {
            lines[size_t(i)] = std::move(all[size_t(i)].first);
            if (all[size_t(i)].second)
                shifted.push_back({ index, i });
        }
    }
    return shifted;
}

void RemoveLine(TSubtitleTrack& document, TLinePlace place, const TGetsTime& getsTime)
{
    TakeOut(LinesToChange(document, place.Class), place.Line, getsTime);
}

std::shared_ptr<TSubtitleTrack> CopyToSave(const TSubtitleTrack& document)
{
    auto copy = std::make_shared<TSubtitleTrack>(document);
    for (TCaptionClassList& list : copy->Classes)
        std::erase_if(list.Lines, std::mem_fn(&TCaptionLine::IsEmptyRow));
    return copy;
}

void MoveClass(TSubtitleTrack& document, int from, int to) { MoveItem(document.Classes, from, to); }

void MoveTrack(TSubtitleSet& set, int from, int to)
{
    TSubtitleDocuments tracks = set.Tracks;
    MoveItem(tracks, from, to);
    if (!tracks.front()->IsStream)
        set.Tracks = std::move(tracks);
}
