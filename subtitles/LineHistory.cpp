#include "subtitles/LineHistory.h"

namespace {

using TClasses = std::vector<TCaptionClassList>;

// Lines that a step has changed, with one on either side: they must stand there as it left them to be taken back.
struct TRun {
    QString Class;
    std::vector<TCaptionLine> Before {}, After {};
    bool IsFirst = false, IsLast = false; // there was none on that side
};

std::vector<TRun> Difference(const TClasses& before, const TClasses& after)
{
    std::vector<TRun> runs;
    for (size_t index = 0; index < before.size(); index++) {
        const auto &old = before[index].Lines, &lines = after[index].Lines;
        const auto keep = [&](size_t i) {
            runs.back().Before.push_back(old[i]);
            runs.back().After.push_back(old[i]);
        };
        bool isOpen = false;
        for (size_t i = 0, k = 0; i < old.size() || k < lines.size();) {
            const bool isSame = i < old.size() && k < lines.size() && old[i] == lines[k];
            if (!isSame && !isOpen) {
                runs.push_back({ .Class = before[index].Name, .IsFirst = i == 0 });
                if (i > 0)
                    keep(i - 1);
            }
            if (isSame && isOpen)
                keep(i);
            isOpen = !isSame;
            if (isSame) {
                i++;
                k++;
            } else if (k == lines.size() || (i < old.size() && old[i].Start <= lines[k].Start)) {
                runs.back().Before.push_back(old[i++]);
            } else {
                runs.back().After.push_back(lines[k++]);
            }
        }
        if (isOpen)
            runs.back().IsLast = true;
    }
    return runs;
}

// False, and nothing done: something has changed since. A stream may have added lines behind them.
bool TakeBack(TSubtitleTrack& track, const std::vector<TRun>& runs)
{
    TClasses earlier = track.Classes;
    for (const TRun& run : runs) {
        const auto list = std::ranges::find(earlier, run.Class, &TCaptionClassList::Name);
        if (list == earlier.end())
            return false;
        std::vector<TCaptionLine>& lines = list->Lines;
        const auto first = run.After.begin(), last = run.After.end();
        const auto found = run.IsLast ? std::find_end(lines.begin(), lines.end(), first, last)
                                      : std::search(lines.begin(), lines.end(), first, last);
        const ptrdiff_t behind = lines.end() - found - (last - first); // so many lines; below 0: it wasn't found
        const bool hasOther = (run.IsFirst && found != lines.begin()) || (run.IsLast && behind > 0);
        if (behind < 0 || (hasOther && !track.IsStream))
            return false;
        lines.insert(lines.erase(found, lines.end() - behind), run.Before.begin(), run.Before.end());
    }
    track.Classes = std::move(earlier);
    return true;
}

// By which the same lines are known again.
size_t SumOf(const TClasses& classes)
{
    size_t sum = 0;
    for (const TCaptionClassList& list : classes) {
        for (const TCaptionLine& line : list.Lines)
            sum = qHashMulti(sum, line.Start, line.Duration, line.IsEmptyRow, line.Text,
                qHashBits(line.Styles.data(), line.Styles.size() * sizeof(TCaptionStyle)));
        sum = qHashMulti(sum, list.Name);
    }
    return sum;
}

QString WordsOf(const QString& text) // with a blank on either side of each
{
    QString words = text.toCaseFolded();
    std::ranges::replace_if(
        words, [](QChar c) { return !c.isLetterOrNumber(); }, u' ');
    return u' ' + words.simplified() + u' ';
}

// A line is known by what it says and when; how long others let it stand doesn't matter.
struct TKnownLine {
    QString Class;
    TCaptionLine Line;

    TKnownLine(const TSubtitleTrack& track, TLinePlace place)
        : Class(track.GetClassName(place.Class))
        , Line(*LineAt(track, place))
    {
        Line.Duration = 0;
    }
    TLinePlace In(const TSubtitleTrack& track) const
    {
        const auto list = std::ranges::find(track.Classes, Class, &TCaptionClassList::Name);
        TLinePlace place { int(list - track.Classes.begin()), 0 };
        while (TKnownLine(track, place) != *this)
            place.Line++;
        return place;
    }

    bool operator==(const TKnownLine&) const = default;
};

} // namespace

struct TLineStep {
    enum TKind { Added, Removed, Shifted, Typed, Moved, ToClass };

    std::weak_ptr<TSubtitleTrack> Track;
    TKind Kind;
    int State;                               // of the track, before the step
    size_t Sum;                              // of its lines then
    TLinePlaces From, To {};                 // where its lines stood, and stand
    size_t NewSum = 0;                       // of all lines, behind the step
    int NewState = 0;                        // of the track then
    std::optional<TKnownLine> Was {}, Is {}; // the line that it is about; none: it isn't there, or several are
    int64_t Ms = 0;                          // of a shift
    std::vector<TRun> Runs {};
};

namespace {

using TSteps = std::vector<TLineStep>;
using TTrack = TLineHistory::TTrack;

TSteps::iterator LastOf(TSteps& steps, const TTrack& track)
{
    const auto isOfIt = [&](const TLineStep& step) { return step.Track.lock() == track; };
    const auto last = std::find_if(steps.rbegin(), steps.rend(), isOfIt);
    return last == steps.rend() ? steps.end() : std::next(last).base();
}

std::optional<TLineStep> TakeBackLast(TSteps& steps, const TTrack& track)
{
    const auto last = LastOf(steps, track);
    if (last == steps.end() || !TakeBack(*track, last->Runs))
        return {};
    TLineStep step = std::move(*last);
    steps.erase(last);
    if (track->State == step.NewState)
        track->State = step.State;
    else // others have changed something since, and that stays
        track->HasChanged();
    return step;
}

// A step while it is done.
class TEditing {
public:
    TEditing(TSteps& steps, const TTrack& track, TLineStep::TKind kind, const TLinePlaces& places)
        : Step { track, kind, track->State, SumOf(track->Classes), places }
        , steps(steps)
        , track(track)
    {
        std::erase_if(steps, [](const TLineStep& old) { return old.Track.expired(); });
        if (kind != TLineStep::Shifted && !places.empty())
            Step.Was.emplace(*track, places.front());
        if (const auto last = LastOf(steps, track); last != steps.end() && GoesOnWith(*last))
            Step = TakeBackLast(steps, track).value_or(Step);
        before = track->Classes;
    }

    // Those of a line, the last one first.
    std::vector<const TLineStep*> StepsOf(std::optional<TKnownLine> line) const
    {
        std::vector<const TLineStep*> found;
        for (auto step = steps.rbegin(); step != steps.rend() && line; ++step) {
            if (step->Is == line && step->Track.lock() == track) {
                found.push_back(&*step);
                line = step->Was;
            }
        }
        return found;
    }

    // Takes back all earlier steps of the line, as far as nothing beside it has changed since. None: one has added it.
    std::optional<TKnownLine> GoBack()
    {
        std::optional<TKnownLine> line = Step.Was;
        for (const TLineStep* step : StepsOf(line)) {
            if (!TakeBack(*track, step->Runs))
                break;
            line = step->Was;
        }
        return line;
    }

    // Who joins two lines writes the words of the second into the first.
    bool WereTypedInto(TLinePlace place, const QString& text) const
    {
        const QString words = WordsOf(text);
        const auto count = [&](const TKnownLine& line) { return WordsOf(line.Line.Text).count(words); };
        return !words.trimmed().isEmpty()
            && std::ranges::any_of(StepsOf(TKnownLine(*track, place)), [&](const TLineStep* step) {
                   return step->Kind == TLineStep::Typed && step->Was && count(*step->Is) > count(*step->Was);
               });
    }

    // Where the lines are as they were before it, it was none. The same lines as ever before have the same state.
    void Finish(const TLinePlaces& places)
    {
        Step.To = places;
        if (Step.Kind != TLineStep::Shifted && !places.empty())
            Step.Is.emplace(*track, places.front());
        Step.Runs = Difference(before, track->Classes);
        const bool isNone = Step.Runs.empty();
        if (track->State == Step.State && !isNone)
            track->HasChanged();
        Step.NewSum = SumOf(track->Classes);
        steps.push_back(std::move(Step));
        const auto isAsNow = [&, sum = steps.back().NewSum](
                                 const TLineStep& step) { return step.Sum == sum && step.Track.lock() == track; };
        if (const auto same = std::ranges::find_if(steps, isAsNow); same != steps.end())
            track->State = same->State;
        steps.back().NewState = track->State;
        if (isNone)
            steps.pop_back();
    }

    TLineStep Step;

private:
    // A person does the same thing again. Other lines may stand in those places by now.
    bool GoesOnWith(const TLineStep& last) const
    {
        return last.Kind == Step.Kind && last.NewState == Step.State && last.To == Step.From && last.Is == Step.Was
            && (Step.Was || last.NewSum == Step.Sum);
    }

    TSteps& steps;
    const TTrack& track;
    TClasses before;
};

TLinePlace Insert(TSteps& steps, const TTrack& track, int classIndex, const TCaptionLine& line)
{
    TEditing editing(steps, track, TLineStep::Added, {});
    const int count = int(track->Classes[size_t(classIndex)].Lines.size());
    const TLinePlace place = InsertLine(*track, classIndex, line);
    editing.Step.From = { { classIndex, std::min(std::max(0, place.Line - 1), count - 1) } };
    editing.Finish({ place });
    return place;
}

TLinePlace Change(
    TSteps& steps, const TTrack& track, TLineStep::TKind kind, TLinePlace place, int classIndex, TCaptionLine wanted)
{
    TEditing editing(steps, track, kind, { place });
    const TKnownLine& was = *editing.Step.Was;
    const bool isAsBefore = was.Class == track->GetClassName(classIndex) && was.Line.Start == wanted.Start
        && was.Line.SaysTheSameAs(wanted);
    if (const auto line = isAsBefore ? was : editing.GoBack()) {
        place = line->In(*track);
        if (place.Class != classIndex)
            place = MoveToClass(*track, place, classIndex);
        if (line->Line.Start != wanted.Start)
            place = MoveLine(*track, place, wanted.Start);
        if (!line->Line.SaysTheSameAs(wanted))
            SetWords(*track, place, wanted);
    } else {
        place = InsertLine(*track, classIndex, wanted);
    }
    editing.Finish({ place });
    return place;
}

} // namespace

TLineHistory::TLineHistory() = default;
TLineHistory::~TLineHistory() = default;

TLinePlace TLineHistory::Add(const TTrack& track, int classIndex, int start)
{
    return Insert(steps, track, classIndex, { .Start = start });
}

TLinePlace TLineHistory::InsertBehind(const TTrack& track, TLinePlace place)
{
    const int start = LineAt(*track, place)->Start; // lyrics without times are numbered
    return Insert(steps, track, place.Class, { .Start = start + (start < LyricsSyncBase), .IsEmptyRow = true });
}

TLinePlace TLineHistory::Remove(const TTrack& track, TLinePlace place)
{
    TEditing editing(steps, track, TLineStep::Removed, { place });
    const TKnownLine now = *editing.Step.Was;
    const auto own = editing.StepsOf(now);
    const auto first = own.empty() ? now : own.back()->Was; // none: it was added
    const bool isBlank = now.Line.IsBlank();
    const auto line = first && isBlank ? now : editing.GoBack();
    if (line && (isBlank || !line->Line.IsBlank())) { // else it is the pause again in which it was written
        const TLinePlace removed = line->In(*track);
        const QString words = isBlank && first ? first->Line.Text : now.Line.Text; // they may have been cut out
        RemoveLine(*track, removed, [&](int before, int64_t gap) {
            return first ? editing.WereTypedInto({ removed.Class, before }, words) : std::abs(gap) <= 1;
        });
    }
    editing.Finish({});

    const std::vector<TCaptionLine>& lines = track->Classes[size_t(place.Class)].Lines;
    place.Line = std::min(TSubtitleTrack::FindLine(int64_t(now.Line.Start) - 1, lines) + 1, int(lines.size()) - 1);
    const TCaptionLine* next = LineAt(*track, place);
    if (next && next->Text.isEmpty() && LineAt(*track, { place.Class, place.Line + 1 }))
        place.Line++; // behind the pause that it left
    return place;
}

TLinePlaces TLineHistory::Shift(const TTrack& track, TLinePlaces places, int64_t ms)
{
    std::ranges::sort(places);
    TEditing editing(steps, track, TLineStep::Shifted, places);
    editing.Step.Ms += ms;
    places = ShiftLines(*track, editing.Step.From, editing.Step.Ms);
    editing.Finish(places);
    return places;
}

TLinePlace TLineHistory::Type(const TTrack& track, TLinePlace place, const QString& markup, bool breakAtLineEnd)
{
    TCaptionLine wanted = LineOfMarkup(*track, markup, breakAtLineEnd);
    wanted.Start = LineAt(*track, place)->Start;
    wanted.IsEmptyRow = true; // without words
    return Change(steps, track, TLineStep::Typed, place, place.Class, wanted);
}

TLinePlace TLineHistory::MoveTo(const TTrack& track, TLinePlace place, int start)
{
    TCaptionLine wanted = *LineAt(*track, place);
    wanted.Start = start;
    return Change(steps, track, TLineStep::Moved, place, place.Class, wanted);
}

TLinePlace TLineHistory::MoveToClass(const TTrack& track, TLinePlace place, int classIndex)
{
    return Change(steps, track, TLineStep::ToClass, place, classIndex, *LineAt(*track, place));
}

TLinePlaces TLineHistory::Undo(const TTrack& track)
{
    const auto step = TakeBackLast(steps, track);
    return !step ? TLinePlaces() : step->Was ? TLinePlaces { step->Was->In(*track) } : step->From;
}

void TLineHistory::HasShifted(const TTrack& track, int ms)
{
    const auto shiftOf = [&](const QString& name) {
        const auto list = std::ranges::find(track->Classes, name, &TCaptionClassList::Name);
        return ms + (list == track->Classes.end() ? 0 : list->Offset);
    };
    const auto shift = [&](const QString& name, std::span<TCaptionLine> lines) {
        const int by = shiftOf(name);
        for (TCaptionLine& line : lines)
            line.Start += line.Start < LyricsSyncBase ? by : 0;
    };
    for (TLineStep& step : steps) {
        if (step.Track.lock() != track)
            continue;
        for (TRun& run : step.Runs) {
            shift(run.Class, run.Before);
            shift(run.Class, run.After);
        }
        for (auto* line : { &step.Was, &step.Is }) {
            if (*line)
                shift((*line)->Class, { &(*line)->Line, 1 });
        }
        if (step.Was && step.Is && shiftOf(step.Was->Class) != shiftOf(step.Is->Class))
            step.Is.reset(); // done anew, it would put the line to another time
    }
}
