/*
 * Works on made-up subtitles as somebody in the subtitle explorer would, and checks after each
 * edit that nothing else has changed. TPerson opens the made file, picks edits by chance and does
 * them through TLineHistory. Try then patches the file with the result, and FaultOf compares the
 * track before and after, the patched file read anew, and the old bytes. `file` holds the bytes as
 * last saved, while `place` and `text` are what the explorer shows; the edits share them and hand
 * them on. The first fault ends the run and is told with the story that led to it.
 */
#include "tests/subtitles/Edits.h"

#include "subtitles/LineHistory.h"
#include "subtitles/ReadingBack.h"
#include "subtitles/SubtitlePatching.h"
#include "subtitles/SubtitleSaving.h"
#include "tests/subtitles/MadeSubtitles.h"

namespace {

using TTrack = std::shared_ptr<TSubtitleTrack>;

TTrack NewTrack()
{
    const auto track = std::make_shared<TSubtitleTrack>(SubtitleLock());
    track->MsPerChar = 1'000'000; // a last line without an end goes on: also one that was moved to before the film
    return track;
}

// Used for the first file and for reading a patched one back, so both are understood in the same
// way.
TTrack Open(const QByteArray& file, const QString& name)
{
    const TTrack track = NewTrack();
    const QByteArray encoding = EncodingOfSubtitle(file, {});
    track->LoadFromText(TextInEncoding(file, encoding), name);
    track->Encoding = encoding;
    return track;
}

// Searched by name, as classes can change places. The pointer leads into track.Classes and holds
// until that list changes; null when there is no such class.
const TCaptionClassList* ClassNamed(const TSubtitleTrack& track, const QString& name)
{
    const auto list = std::ranges::find(track.Classes, name, &TCaptionClassList::Name);
    return list == track.Classes.end() ? nullptr : &*list;
}

// The order of the classes counts here, which is why SwapClasses changes `first` too.
bool AreSame(const TSubtitleTrack& a, const TSubtitleTrack& b)
{
    return std::ranges::equal(a.Classes, b.Classes, [](const TCaptionClassList& one, const TCaptionClassList& other) {
        return one.Name == other.Name && one.Lines == other.Lines;
    });
}

// What lines of the track say, and none of the other one.
QStringList NewWordsIn(const TSubtitleTrack& track, const TSubtitleTrack& other)
{
    // Each text of the other track is used up once. With "a", "a", "b" here and "a", "b" there,
    // one "a" remains as new.
    QStringList texts, words;
    for (const TLinePlace place : CombinedLines(other))
        texts << LineAt(other, place)->Text;
    for (const TLinePlace place : CombinedLines(track)) {
        if (const TCaptionLine& line = *LineAt(track, place); !line.IsBlank() && !texts.removeOne(line.Text))
            words << line.Text;
    }
    return words;
}

class TPerson {
public:
    // The fields are set in the order of their declaration, which matters: the file comes from
    // `made`, the track from the file, the copies from the track. The first two edits of the
    // story, if any, follow the source text it starts with.
    TPerson(TChoices& choices, const std::function<void(const TTriedEdit&)>& tell)
        : choices(choices)
        , tell(tell)
        , made(MakeSubtitles(choices))
        , file(made.Bytes)
        , track(Open(file, made.Name))
        , read(CopyToSave(*track))
        , first(read)
        , shift(choices.Rarely() ? 250 : 0)
        , story(track->Source)
    {
    }

    void Work()
    {
        // The numbers are how many lines may lose their words and how many may bring new ones. A
        // split takes one text away and gives two, a join the reverse, while a move or shift
        // changes no words. 99 stands for no limit, as undoing can bring back many lines.
        constexpr TEdit edits[] = {
            { "type", &TPerson::Type, 1, 1 },
            { "start", &TPerson::Move, 0, 0 },
            { "A", &TPerson::Add, 0, 1 },
            { "I", &TPerson::Insert, 0, 1 },
            { "D", &TPerson::Remove, 1, 0 },
            { "shift", &TPerson::Shift, 0, 0 },
            { "language", &TPerson::MoveToClass, 0, 0 },
            { "split", &TPerson::Split, 1, 2, SameTime },
            { "join", &TPerson::Join, 2, 1, SameTime },
            { "replace", &TPerson::ReplaceByNew, 1, 1, SameTime },
            { "A and D", &TPerson::AddAndRemove, 0, 0, SameLines },
            { "I and D", &TPerson::InsertAndRemove, 0, 0, SameLines },
            { "I and no words", &TPerson::InsertAndEmpty, 0, 0, SameLines },
            { "start and back", &TPerson::MoveAndBack, 0, 0, SameLines },
            { "shift and back", &TPerson::ShiftAndBack, 0, 0, SameLines },
            { "Ctrl+Z", &TPerson::UndoSome, 99, 99 },
            { "Ctrl+S", &TPerson::Save, 0, 0 },
            { "restart", &TPerson::Restart, 0, 0, SameWords },
        };
        constexpr TEdit others[] = {
            { "another line", &TPerson::TakeLineOfOthers, 0, 1 },
            { "other order of languages", &TPerson::SwapClasses, 0, 0 },
        };
        // First without an edit: saving what was just read has to keep the lines and the bytes.
        bool isRight = !track->Classes.empty() && Try({ "nothing", &TPerson::DoNothing, 0, 0, SameLines });
        for (int left = 1 + choices.Below(4); isRight && left > 0; left--) {
            const TEdit& edit = choices.Of(edits);
            isRight = Try(edit);
            if (isRight && choices.Rarely()) { // the same once more, where another line may stand by then
                isRight = Try(choices.Of(others));
                // Set after the other's turn, as TakeLineOfOthers chooses a line too and would be
                // bound to the old row.
                staysInRow = true;
                isRight = isRight && Try(edit);
                staysInRow = false;
            }
        }
        // By then the edits are undone to the beginning, which has to give the first lines back.
        if (isRight)
            Try({ "all back", &TPerson::UndoAll, 99, 99, AllBack });
    }

private:
    // What has to hold besides the numbers of words: SameLines wants equal lines, SameWords the
    // same text on the screen at the same times, SameTime just something on the screen at the same
    // times, and AllBack the lines that the history began with.
    enum TResult { Anything, SameLines, SameWords, SameTime, AllBack };
    struct TEdit {
        const char* Name;
        void (TPerson::*Do)();
        int MostGone, MostNew; // lines, by their words
        TResult Result = Anything;
    };

    // ---- what the explorer does -----------------------------------------------------------------------

    const TCaptionLine* Line() const { return LineAt(*track, place); }

    void Show(TLinePlace next)
    {
        // `text` and `shownText` start out equal; Undo takes a difference between them as a sign
        // that something was typed here.
        place = next;
        text = shownText = Line() ? MarkupOfLine(*Line()) : QString();
    }

    void Tell(const QString& edit)
    {
        // Told before the edit is made, so the line is named as it was.
        story += u'\n' + edit;
        if (Line())
            story += QString(" at %1 \"%2\"").arg(Line()->Start).arg(Line()->Text);
    }

    // Letter by letter. What stands there otherwise goes first.
    void Write(const QString& wanted)
    {
        Tell("types \"" + wanted + '"');
        // Just the part that differs is typed. From "a cat" to "a big cat" the first 2 letters and
        // the last 3 stay, and "big " is put in between.
        const qsizetype shorter = std::min(text.size(), wanted.size());
        const qsizetype same = std::mismatch(text.begin(), text.begin() + shorter, wanted.begin()).first - text.begin();
        // The letters already counted at the front are left out here. Otherwise "aa" to "aaa"
        // would count the same two letters from both ends.
        const qsizetype behind =
            std::mismatch(text.rbegin(), text.rbegin() + shorter - same, wanted.rbegin()).first - text.rbegin();
        // The history may answer with another place for the line, and the next letter has to go
        // there.
        const auto take = [&] { place = history.Type(track, place, text, true); };
        while (text.size() > same + behind) {
            text.remove(text.size() - behind - 1, 1);
            take();
        }
        for (qsizetype i = same; i < wanted.size() - behind; i++) {
            text.insert(i, wanted[i]);
            // A character such as an emoji takes two units. The history gets the text when the
            // second one is in, not a half character.
            if (!wanted[i].isHighSurrogate())
                take();
        }
    }

    void MoveTo(int start)
    {
        Tell("start " + QString::number(start));
        // A new start can change the order of the lines, so the place comes from the answer.
        place = history.MoveTo(track, place, start);
    }

    void AddRow(int start)
    {
        Tell("\"A\" at " + QString::number(start) + ", while it shows the line");
        Show(history.Add(track, place.Class, start));
    }

    void InsertRow()
    {
        Tell("\"I\"");
        Show(history.InsertBehind(track, place));
    }

    void RemoveIt()
    {
        Tell("\"D\"");
        Show(history.Remove(track, place));
    }

    // What was typed since the line is shown is taken back by the text field itself.
    bool Undo()
    {
        // Afterwards `text` equals `shownText`, so the next call goes on to the history. False
        // means that nothing is left to undo, which is what ends UndoAll.
        if (text != shownText) {
            Write(shownText);
            return true;
        }
        Tell("Ctrl+Z");
        const TLinePlaces places = history.Undo(track);
        if (!places.empty())
            Show(places.front());
        return !places.empty();
    }

    // ---- edits ----------------------------------------------------------------------------------------

    bool ChooseLine()
    {
        // Blank lines only end others and can't be chosen. In a repeated edit the row stays the
        // same if it still has words, whatever line that is now; otherwise chance decides. False
        // when no line has words, and then the edit does nothing.
        TLinePlaces places = CombinedLines(*track);
        std::erase_if(places, [this](TLinePlace at) { return LineAt(*track, at)->IsBlank(); });
        if (places.empty())
            return false;
        const bool stays = staysInRow && std::ranges::count(places, place) > 0;
        Show(stays ? place : places[size_t(choices.Below(int(places.size())))]);
        // FaultOf lets an edit take away this text and no other.
        chosenText = Line()->Text;
        return true;
    }

    // When the line ends; 0: its letters say how long it lasts.
    int64_t EndOf(const TCaptionLine& line) const
    {
        // A duration comes first: 1000 with 1500 ms ends at 2500. Without one the line ends where
        // the next later start is, be it a blank line's. The line is looked up by its start and
        // not by its index, as the copy may count its lines differently. Lines of the same start
        // are passed over.
        const TTrack copy = CopyToSave(*track);
        const auto& lines = copy->Classes[size_t(place.Class)].Lines;
        const auto next = std::ranges::upper_bound(lines, line.Start, {}, &TCaptionLine::Start);
        return line.Duration >= 1 ? int64_t(line.Start) + line.Duration : next != lines.end() ? next->Start : 0;
    }

    // Split puts its second half 500 ms later, so there has to be time for both. A line without a
    // known end gives 0 and isn't taken, if it starts within the film.
    bool ChooseLongLine() { return ChooseLine() && EndOf(*Line()) > Line()->Start + 600; }

    QString NewWords()
    {
        // Among them are an ampersand, "<<", breaks, Korean and an emoji: what a format has to
        // escape or an encoding may lack.
        constexpr const char* words[] = { "new", "two words", "한글", "two\nrows", "R&D", "é", "😀", "1985",
            "- One<br>- Two", "5 << 6" };
        constexpr const char* styled[] = { "<b>bold</b>", "<font color=#00ff00>green</font> and white" };
        return made.HasStyles && choices.Rarely() ? choices.Of(styled) : choices.Of(words);
    }

    int SomeTime()
    {
        const auto& lines = track->Classes[size_t(place.Class)].Lines;
        // Steps of 0 and 1 ms put lines at or right beside the start of others, where their order
        // and ends are hardest to keep. A start before the film becomes 0: 500 - 700 gives 0.
        constexpr int steps[] = { 500, 1, 0, -1, 1234, 2500, 5000, 30'000, -700, 100 };
        return std::max(0, lines[size_t(choices.Below(int(lines.size())))].Start + choices.Of(steps));
    }

    void DoNothing() { }

    void Type()
    {
        if (!ChooseLine())
            return;
        const QString word = NewWords();
        // Without a blank this is -1: left(-1) is the whole text and sliced(0) too, so the last
        // two choices then change nothing.
        const qsizetype blank = text.indexOf(u' ');
        const QString wanted[] = { text + ' ' + word, word, word + ' ' + text, text.left(blank),
            text.sliced(blank + 1) };
        Write(choices.Of(wanted));
    }

    void Move()
    {
        if (!ChooseLine())
            return;
        // From -3 to 4: in half of the cases the line jumps to some time, otherwise it goes 1 to 4
        // steps of 100 ms, each from where the last one ended.
        const int steps = choices.Below(8) - 3; // with the arrow keys
        if (steps <= 0)
            MoveTo(SomeTime());
        for (int i = 0; i < steps; i++)
            MoveTo(Line()->Start + (choices.Below(2) ? 100 : -100));
    }

    void Add()
    {
        if (!ChooseLine())
            return;
        AddRow(SomeTime());
        Write(NewWords());
    }

    void Insert()
    {
        if (!ChooseLine())
            return;
        InsertRow();
        Write(NewWords());
        // Half of the new lines are also moved, by 0 to 3.9 s.
        if (choices.Below(2))
            MoveTo(Line()->Start + 100 * choices.Below(40));
    }

    void Remove()
    {
        if (ChooseLine())
            RemoveIt();
    }

    void ShiftSome(std::initializer_list<int> steps)
    {
        TLinePlaces places = CombinedLines(*track);
        if (staysInRow) {
            // A repeated shift takes the rows that were marked last, as far as they still exist.
            std::erase_if(places, [this](TLinePlace at) { return std::ranges::count(marked, at) == 0; });
        } else if (!places.empty()) {
            // Drops some lines at the front and half of the time some at the end, which leaves a
            // run of neighbours. Below stays under the size, so at least one line remains.
            places.erase(places.begin(), places.begin() + choices.Below(int(places.size())));
            if (choices.Below(2))
                places.resize(1 + size_t(choices.Below(int(places.size()))));
        }
        if (places.empty())
            return;
        Show(places.front());
        for (const int ms : steps) {
            Tell(QString("shift of %1 lines by %2").arg(places.size()).arg(ms));
            // The answer has the new places, and the next step needs them: the way back has to
            // move the same lines as the way there.
            places = history.Shift(track, places, ms);
            Show(places.front());
        }
        marked = places;
    }

    void Shift()
    {
        constexpr int steps[] = { 500, -500, 100, 3000, -2000, 20'000 };
        ShiftSome({ choices.Of(steps) });
    }

    void MoveToClass()
    {
        if (track->GetClassCount() < 2 || !ChooseLine())
            return;
        Tell("other language");
        place = history.MoveToClass(track, place, (place.Class + 1) % track->GetClassCount());
    }

    void Split()
    {
        // Text with tags is left out, as its first blank may lie within a tag.
        if (!ChooseLongLine() || !text.contains(u' ') || text.contains(u'<'))
            return;
        const qsizetype blank = text.indexOf(u' ');
        // Taken now, because InsertRow shows the new row and thereby replaces `text`.
        const QString rest = text.sliced(blank + 1);
        Write(text.first(blank));
        InsertRow();
        Write(rest);
        MoveTo(Line()->Start + 500);
    }

    // Of those that the file had: who deletes an added line takes that back.
    void Join()
    {
        if (!ChooseLongLine())
            return;
        TLinePlace next = place;
        // Passes over the blank lines in between and stops at the next one with words, or behind
        // the last line, where LineAt gives null.
        do
            next.Line++;
        while (LineAt(*track, next) && LineAt(*track, next)->IsBlank());
        const TCaptionLine* const line = LineAt(*track, next);
        const int64_t gap = line ? line->Start - EndOf(*Line()) : 0;
        // The joined line should be on the screen as long as both were. A pause of more than 2 ms
        // would vanish and an overlap of more than 400 ms is too much to join, so such neighbours
        // are left alone, as is a next line without a known end.
        if (!line || line->Caption == 0 || EndOf(*line) == 0 || gap > 2 || gap < -400)
            return;
        // The markup of the second line is read before the first letter changes the track; after
        // that `line` isn't used again, just its place.
        Write(text + ' ' + MarkupOfLine(*line));
        Show(next);
        RemoveIt();
    }

    void ReplaceByNew()
    {
        if (!ChooseLongLine())
            return;
        // InsertRow makes the new row the current one, so the place of the old one is kept to come
        // back to it. The new line has to take over its time.
        const TLinePlace old = place;
        InsertRow();
        Write(NewWords());
        Show(old);
        RemoveIt();
    }

    void AddAndRemove()
    {
        Add();
        if (Line())
            RemoveIt();
    }

    void InsertAndRemove()
    {
        Insert();
        if (Line())
            RemoveIt();
    }

    void InsertAndEmpty()
    {
        Insert();
        // A line without words has to leave the others as if it had been deleted.
        if (Line())
            Write({});
    }

    void MoveAndBack()
    {
        if (!ChooseLine())
            return;
        // Kept by value, since the line may stand elsewhere after the first move.
        const int start = Line()->Start;
        MoveTo(SomeTime());
        MoveTo(start);
    }

    void ShiftAndBack() { ShiftSome({ 700, -700 }); }

    void UndoSome()
    {
        for (int left = 1 + choices.Below(3); left > 0; left--)
            Undo();
    }

    void UndoAll()
    {
        while (Undo()) { }
    }

    // ---- what happens meanwhile -----------------------------------------------------------------------

    // It is typed while the film plays.
    void TakeLineOfOthers()
    {
        const TLinePlace row = place;
        if (ChooseLine()) {
            // Goes into the track directly and not through the history, so undoing doesn't take it
            // away. hasOthers therefore turns off the comparison with the first lines.
            const TLinePlace added = InsertLine(*track, place.Class, { .Start = SomeTime() });
            SetLineMarkup(*track, added, NewWords(), true);
            Show(added);
            Tell("another line comes in");
            hasOthers = true;
        }
        // Back to the row number from before, which may belong to another line now.
        Show(row);
    }

    void SwapClasses()
    {
        if (track->GetClassCount() < 2)
            return;
        MoveClass(*track, 0, 1);
        // AreSame goes by order, so without this the lines would seem changed once everything is
        // undone.
        MoveClass(*first, 0, 1);
        Tell("the languages change places");
        Show(place);
    }

    // ---- as the player saves --------------------------------------------------------------------------

    void Save()
    {
        // The same call that Try makes, but here the result becomes the file. When it can't be
        // saved, nothing has changed yet.
        const TTrack copy = CopyToSave(*track);
        const auto saved = PatchedSubtitles(*copy, file, shift);
        if (!saved)
            return;
        Tell("Ctrl+S");
        // TakeWritten needs both the new bytes and those before them, so the old ones are kept
        // here.
        const QByteArray before = std::exchange(file, *saved);
        track->SavedState = track->State;
        history.HasShifted(track, shift);
        TakeWritten(*track, made.Name, file, shift, CaptionsIn(*copy, file, shift), before);
        wasSaved = true;
        // The shift is in the file now and starts again at 0. After a shift, or when the track
        // took over other lines than it had, the lines can't be expected to return to `first`.
        wasShifted |= std::exchange(shift, 0) != 0 || !AreSame(*copy, *CopyToSave(*track));
        // Parts that an edit has rewritten are no longer watched; those still in the file have to
        // survive the next edits too.
        std::erase_if(made.Parts, [this](const auto& part) { return !file.contains(part.Bytes); });
    }

    void Restart()
    {
        Tell("the player ends and starts again");
        // The draft carries the edits that aren't saved, while `file` stays as it is, so later
        // saving patches the old bytes with lines that come from the draft.
        const QByteArray draft = TextAsFile(SubtitleAsSami(*CopyToSave(*track), 0, true), "\xEF\xBB\xBF");
        const TTrack old = std::exchange(track, NewTrack());
        if (track->LoadFromText(DecodeSubtitleText(draft, {}), "draft.smi", { .IsDraft = true })) {
            // The draft is SAMI whatever the file was. What saving needs to know of the real file
            // is taken from the old track.
            track->Source = old->Source;
            track->FileName = old->FileName;
            track->Encoding = old->Encoding;
            track->CountsPictures = old->CountsPictures;
            track->HasChanged();
        } else {
            track = Open(file, made.Name);
        }
        // Undoing ends at this state from now on, not at the file as it was first read.
        first = CopyToSave(*track);
        hasRestarted = true;
        Show({});
    }

    // ---- whether it went well -------------------------------------------------------------------------

    bool Try(const TEdit& edit)
    {
        // Copied first, as the edit works on the track itself. The patched bytes are just looked
        // at; `file` changes in Save alone.
        const TTrack before = CopyToSave(*track);
        (this->*edit.Do)();
        const auto saved = PatchedSubtitles(*CopyToSave(*track), file, shift);
        const char* const fault = FaultOf(edit, *before, saved);
        // Comes after FaultOf, which may add to the story. Without saved bytes it counts as
        // NotSaved, even if an earlier check named the fault.
        tell({ made.Kind, edit.Name,
            !fault      ? TTriedEdit::Right
                : saved ? TTriedEdit::Wrong
                        : TTriedEdit::NotSaved,
            fault, fault ? story : QString() });
        return !fault;
    }

    const char* FaultOf(const TEdit& edit, const TSubtitleTrack& before, const std::optional<QByteArray>& saved)
    {
        const TTrack now = CopyToSave(*track);
        const QStringList gone = NewWordsIn(before, *now);
        // Where one text may go, it has to be that of the chosen line: typing in "a" may lose "a",
        // but not "b".
        if (gone.size() > edit.MostGone || (edit.MostGone == 1 && !gone.isEmpty() && gone[0] != chosenText)
            || NewWordsIn(*now, before).size() > edit.MostNew)
            return "other words have changed";
        // After a saved shift or a line of others the first state can't come back, so AllBack asks
        // for nothing here.
        if ((edit.Result == SameLines && !AreSame(before, *now))
            || (edit.Result == SameWords && FindDifference(before, *now, 2, 0))
            || (edit.Result == AllBack && !wasShifted && !hasOthers && !AreSame(*first, *now)))
            return "the lines aren't as before";
        if (edit.Result == SameTime && FindDifference(before, *now, 2, 0, true))
            return "a time is lost or won";
        // The checks below read *saved, so this one has to stand before them.
        if (!saved)
            return "can't be saved";
        // The file has the lines `shift` ms later than the track. Its format may round times,
        // hence a tolerance of four units.
        if (FindDifference(*track, *Open(*saved, made.Name), made.Unit * 4, shift)) {
            story += "\nThe file has then:\n" + DecodeSubtitleText(*saved, {});
            return "something else is saved";
        }
        // With all undone, no shift waiting and no restart, the patched file has to equal the made
        // one byte by byte.
        if (edit.Result == AllBack && !hasRestarted && !wasShifted && !hasOthers
            && ((track->IsChanged() && !wasSaved) || (shift == 0 && *saved != made.Bytes)))
            return "the old file isn't back";
        if (!std::ranges::all_of(made.Parts, [&](const auto& part) { return Has(*saved, part) || IsTouched(part); }))
            return "other bytes have changed";
        return nullptr;
    }

    // Whether the other track shows something else, `by` ms later, for longer than so many ms. A format that names no
    // ends may lack a short pause, or have one more.
    bool FindDifference(
        const TSubtitleTrack& a, const TSubtitleTrack& b, int64_t tolerance, int by, bool anyWords = false)
    {
        for (const TCaptionClassList& list : a.Classes) {
            const TCaptionClassList* const there = ClassNamed(b, list.Name);
            const auto seenAt = [&](const TSubtitleTrack& track, const TCaptionClassList* list, int64_t ms) {
                // `list` has to be an element of this very track's Classes, as its index comes
                // from the address. A class that the track lacks shows nothing.
                const int index = list ? int(list - track.Classes.data()) : -1;
                QStringList rows = index < 0
                    ? QStringList()
                    : track.GetCaptionsAt(ms * 10'000, false, index).Text.split(u'\r', Qt::SkipEmptyParts);
                rows.sort(); // of two lines that begin at once, any may be on top
                return anyWords && !rows.isEmpty() ? "words" : rows.join(u'/');
            };
            // What is shown can change just where a line begins, ends or has used up the time for
            // its letters. These moments of both tracks are collected, and one look between two
            // neighbours is enough for the whole stretch.
            std::set<int64_t> times { 1 }; // when it may change
            for (const auto& [lines, shift] : { std::pair(&list, by), std::pair(there, 0) }) {
                for (const TCaptionLine& line : lines ? lines->Lines : std::vector<TCaptionLine>()) {
                    // The first track is moved by `by`: with 250, its line at 1000 is expected at
                    // 1250 in the other.
                    const int64_t start = int64_t(line.Start) + lines->Offset + shift;
                    times.insert({ start, start + line.Duration, start + line.Text.size() * 1000 });
                }
            }
            // Times before 1 are dropped, so the comparison begins there.
            times.erase(times.begin(), times.find(1));
            int64_t from = 1, mayLast = 0;
            for (auto time = times.begin(), next = std::next(time); next != times.end(); time = next++) {
                const int64_t ms = (*time + *next + 1) / 2;
                const QString was = seenAt(a, &list, ms - by), is = seenAt(b, there, ms);
                const bool isPause = (was.isEmpty() || is.isEmpty()) && !made.SaysEnds;
                // mayLast is how long the present state may go on: without limit while both show
                // the same, otherwise for the tolerance, and longer for a pause in a format that
                // names no ends.
                const int64_t before =
                    std::exchange(mayLast, was == is ? INT64_MAX : tolerance + (isPause ? FollowsAtOnce : 0));
                // Stretches of the same kind add up. With a tolerance of 2, a difference from 1000
                // to 1001 and on to 1003 lasts 3 ms and is reported, though neither stretch is too
                // long by itself.
                if (mayLast != before)
                    from = *time;
                if (*next - from > mayLast) {
                    story +=
                        QString("\n=> %1 at %2 ms: \"%3\" was shown, then \"%4\"").arg(list.Name).arg(ms).arg(was, is);
                    return true;
                }
            }
        }
        return false;
    }

    // New letters may have taken the file to another encoding.
    bool Has(const QByteArray& saved, const TMadeSubtitles::TPart& part) const
    {
        // In the same encoding the bytes themselves have to be there; otherwise both are decoded
        // and compared as text.
        const QByteArray encoding = EncodingOfSubtitle(saved, {}), before = EncodingOfSubtitle(made.Bytes, {});
        return encoding == before ? saved.contains(part.Bytes)
                                  : TextInEncoding(saved, encoding).contains(TextInEncoding(part.Bytes, before));
    }

    // One of its lines isn't as it was read, or another begins then, and they may have to make room for each other.
    bool IsTouched(const TMadeSubtitles::TPart& part) const
    {
        return std::ranges::any_of(part.Lines, [&](const TMadeSubtitles::TLine& made) {
            // A made line without a class name belongs to the first class.
            const QString name = made.Class.isEmpty() ? read->Classes[0].Name : made.Class;
            const TCaptionClassList *const was = ClassNamed(*read, name), *const is = ClassNamed(*track, name);
            const auto at = [&](const TCaptionClassList* list) {
                std::vector<TCaptionLine> lines = list ? list->Lines : std::vector<TCaptionLine>();
                std::erase_if(lines,
                    [&](const TCaptionLine& line) { return std::abs(line.Start - made.Start) > this->made.Unit; });
                return lines;
            };
            // Unless exactly one line was there at first and is still the same, the part may be
            // written anew. After a shift this holds for every part.
            return shift != 0 || wasShifted || at(was).size() != 1 || at(was) != at(is);
        });
    }

    TChoices& choices;
    const std::function<void(const TTriedEdit&)>& tell;
    TMadeSubtitles made;
    QByteArray file;
    TTrack track;
    TLineHistory history;
    TTrack read, first; // as it was read, and where the history begins
    int shift;          // ms by which all lines come later, until it is saved
    bool hasRestarted = false, wasSaved = false, wasShifted = false, hasOthers = false;

    TLinePlace place;        // that the explorer shows
    TLinePlaces marked;      // which lines were shifted last
    bool staysInRow = false; // the next edit is made in the rows of the last one
    QString text, shownText; // of that line, and when it was shown
    QString chosenText;      // what the line said that the last edit was about
    QString story;
};

} // namespace

// The bytes decide what is made and done. TPerson keeps references to `choices` and `tell`, which
// both outlive it here.
void TryEdits(const QByteArray& bytes, const std::function<void(const TTriedEdit&)>& tell)
{
    TChoices choices(bytes);
    TPerson(choices, tell).Work();
}
