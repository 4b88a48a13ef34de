// Which entry comes next: at the end of an item, by the next and previous commands, and after a failure.
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"

// ---- an entry begins ------------------------------------------------------------------------------

void TPlayList::Begin(const TPlayListEntry entry, TWay way) // a copy: playing may change the list
{
    if (const int place = PlaceInList(); way == Queued && place >= 0)
        beforePlayed = entries.At(place).FileName; // the list goes on from there
    lastWay = { entry.FileName, way };
    if (Play)
        Play(entry);
}

void TPlayList::BeginRow(int index, TWay way)
{
    if (index < 0)
        return;
    if (!IsPlayQueueShown())
        searchStart = index;
    Begin(At(index), IsPlayQueueShown() ? Queued : way);
}

void TPlayList::Start(int index, TWay way)
{
    keepsMarks = IsInUse && IsInUse();
    if (!keepsMarks)
        SelectRow(index);
    BeginRow(index, way);
}

void TPlayList::ShowPlaying()
{
    const int row = GetCurrentIndex();
    const bool isLeft = isRowChosen || (keepsMarks && lastWay.first == lastPlayedFile);
    if (row >= 0 && !isLeft) // a slow station lets a person choose another meanwhile
        SelectRow(row);
}

void TPlayList::PlaySelected()
{
    if (Focused() < 0)
        SelectRow(std::min(playPosition, Count() - 1));
    keepsMarks = false;
    BeginRow(Focused(), ByModes);
}

// The list goes on behind a missing file that was chosen, but not back to what plays.
void TPlayList::ReturnToPlaying(TWay opposite, int next)
{
    if (playsOn.isEmpty() || (WayToPlayed() != opposite && GetEntryFileName(next) != playsOn))
        return;
    if (randomHistory.endsWith(lastPlayedFile))
        randomHistory.removeLast();
    lastPlayedFile = std::exchange(playsOn, {});
}

bool TPlayList::PlayNext(bool force)
{
    if (PlayQueued())
        return true;
    if (!IsInUse || !IsInUse())
        Select({});
    const bool repeats = CurrentSettings().DirPlayMode == TPlayListSettings::RepeatItem;
    return (repeats && Restart && Restart()) || PlayOther(force);
}

bool TPlayList::PlayQueued()
{
    if (queue.Count() == 0)
        return false;
    const TPlayListEntry entry = queue.At(0);
    keepsMarks = IsInUse && IsInUse();
    if (queue.Count() == 1)
        ClearPlayQueue();
    else
        queue.Remove({ 0 });
    SayChanged();
    Begin(entry, Queued);
    return true;
}

bool TPlayList::PlayOther(bool force)
{
    return IsBackward() ? PlayNextBackward(force, false) : PlayNextForward(force, false);
}

// The parts of a joined item have all been played with it. The last one's name; empty: it is one file.
QString TPlayList::MarkJoinedParts()
{
    const QStringList parts = JoinedParts ? JoinedParts() : QStringList();
    if (parts.size() < 2)
        return {};
    for (const QString& part : parts)
        shown->SetPlayed(IndexOfFile(part), true);
    return parts.last();
}

bool TPlayList::PlayNextForward(bool force, bool folderAtEnds)
{
    ReturnToPlaying(Previous, RowBehindPlayed());
    if (PlayQueued())
        return true;
    if (Focused() < 0)
        SelectRow(RowBehindPlayed() - 1);
    const QString lastPart = MarkJoinedParts();
    force &= lastPart.isEmpty();
    const bool hasPlace = Count() > 0 || !lastPlayedFile.isEmpty(); // the only entry may have been deleted
    int behind = RowBehindPlayed();
    while (!lastPart.isEmpty() && JoinedParts().contains(GetEntryFileName(behind)))
        behind++;
    const bool isAtEnd = hasPlace && !IsRandom() && behind >= Count();
    if (isAtEnd && folderAtEnds && CurrentSettings().FindPrevNextFile) {
        const QString played = lastPart.isEmpty() ? lastPlayedFile : lastPart;
        AddFolderNeighbour(CameFromQueue() && !beforePlayed.isEmpty() ? beforePlayed : played, false);
        return true;
    }
    const int next = IsRandom() ? FindRandom() : FindForward(force);
    if (next < 0)
        return false;
    Start(next, folderAtEnds ? Next : ByModes);
    return true;
}

bool TPlayList::PlayNextBackward(bool force, bool folderAtEnds)
{
    ReturnToPlaying(Next, IndexOfFile(lastPlayedFile) - 1);
    if (IsRandom()) {
        if (randomHistory.endsWith(lastPlayedFile))
            randomHistory.removeLast();
        while (!randomHistory.isEmpty()) {
            if (const int index = IndexOfFile(randomHistory.takeLast()); index >= 0) {
                Start(index, Previous);
                return true;
            }
        }
        return PlayNext(true);
    }
    if (Focused() < 0)
        SelectRow(std::max(PlaceInList(), 0));
    if (PlaceInList() == 0 && CurrentSettings().FindPrevNextFile && folderAtEnds) {
        AddFolderNeighbour(lastPlayedFile, true);
        return true;
    }
    if (const int next = FindBackward(force); next >= 0)
        Start(next, folderAtEnds ? Previous : ByModes);
    return true;
}

// ---- which is next: asking changes nothing --------------------------------------------------------

TPlayListEntry TPlayList::NextEntry() const
{
    const TPlayListSettings settings = CurrentSettings();
    if (queue.Count() > 0)
        return queue.At(0);
    const bool repeats = settings.DirPlayMode == TPlayListSettings::RepeatItem && IsOpen && IsOpen();
    if (repeats || (JoinedParts && JoinedParts().size() > 1)) // which may still grow
        return {};
    if (!playsOn.isEmpty()) // see ReturnToPlaying
        return {};
    const int next = FindByModes(true);
    return At(next < 0 && IsRandom() && settings.RepeatAlbum ? FindRandom(true) : next);
}

// The album's own mode goes before the player's.
bool TPlayList::IsRandom() const
{
    return AlbumPlayMode == AlbumRandom
        || (AlbumPlayMode == ByFolderMode && CurrentSettings().DirPlayMode == TPlayListSettings::Random);
}

bool TPlayList::IsBackward() const
{
    return AlbumPlayMode == ByFolderMode && CurrentSettings().DirPlayMode == TPlayListSettings::Backward;
}

int TPlayList::FindByModes(bool force) const
{
    return IsRandom() ? FindRandom() : IsBackward() ? FindBackward(force) : FindForward(force);
}

// Nothing comes twice before everything had its turn; then whoever asked clears the marks, and all may come `anew`.
int TPlayList::FindRandom(bool anew) const
{
    const int current = Count() > 1 ? GetCurrentIndex() : -1; // a person has had enough of it
    std::vector<int> left;
    for (int i = 0; i < Count(); i++) {
        if ((anew || !(At(i).Played || At(i).HadTurn)) && i != current)
            left.push_back(i);
    }
    return left.empty() ? -1 : left[drawn % left.size()];
}

// From `from` towards `to`, both included; -1: none.
int TPlayList::FindPlayable(int from, int to, bool force) const
{
    const int step = from <= to ? 1 : -1;
    for (int i = from; i != to + step; i += step) {
        if (force || !At(i).Played)
            return i;
    }
    return -1;
}

// The row of what plays; -1: it isn't listed, or the queue has come between.
int TPlayList::PlaceInList() const
{
    return IsOpen && IsOpen() && !CameFromQueue() ? entries.Find(lastPlayedFile, searchStart) : -1;
}

// Where the list goes on.
int TPlayList::RowBehindPlayed() const
{
    const int place = PlaceInList();
    return (place >= 0 ? place : entries.Find(beforePlayed, searchStart)) + 1;
}

int TPlayList::FindForward(bool force) const
{
    const int last = Count() - 1;
    int behind = RowBehindPlayed();
    if (last < 0)
        return -1;
    if (behind == 0 && Focused() < 0) // nothing is open: begin with what wasn't played yet
        behind = std::max(FindPlayable(0, last, false), 0);
    int next = behind <= last ? FindPlayable(behind, last, force) : -1;
    if (next < 0 && behind > 0 && CurrentSettings().RepeatAlbum)
        next = FindPlayable(0, behind - 1, force);
    return next;
}

int TPlayList::FindBackward(bool force) const
{
    if (Count() == 0)
        return -1;
    const int place = PlaceInList(), before = (place >= 0 ? place : RowBehindPlayed()) - 1;
    const int next = before >= 0 ? FindPlayable(before, 0, force) : -1;
    return next >= 0 ? next : FindPlayable(Count() - 1, std::max(place, 0), force);
}

// ---- past what doesn't play -----------------------------------------------------------------------

TPlayList::TWay TPlayList::WayToPlayed() const
{
    return lastWay.first == lastPlayedFile ? lastWay.second : ByModes; // else it wasn't started from here
}

bool TPlayList::CameFromQueue() const { return WayToPlayed() == Queued; }

bool TPlayList::IsGoingBack() const { return WayToPlayed() == Previous; }

bool TPlayList::HasOnlyNeighbours() const
{
    int chosen = queue.Count();
    for (int i = 0; i < entries.Count(); i++)
        chosen += !entries.At(i).CameAlong;
    return chosen < 2;
}

// A damaged file between two good ones holds nobody: the way leads on as it led there.
void TPlayList::PlayPastFailure(std::function<void()> listEnds)
{
    const TWay way = WayToPlayed();
    const auto asModesSay = [this, way, listEnds] { // but what has failed can't be repeated
        if (PlayQueued())
            return;
        int next = FindByModes(true);
        if (next < 0 && IsRandom() && way != ByModes) {
            ClearEntryStates(); // of an earlier time, else they tell that the list has ended
            next = FindByModes(true);
        }
        if (next < 0)
            listEnds();
        else if (At(next).FileName == playsOn)
            lastPlayedFile = std::exchange(playsOn, {});
        else
            Start(next);
    };
    const bool isAtTop = !IsRandom() && IndexOfFile(lastPlayedFile) == 0;
    const bool isAtEnd = !IsRandom() && RowBehindPlayed() >= Count() && queue.Count() == 0;
    if (((way == Previous && isAtTop) || (way == Next && isAtEnd)) && CurrentSettings().FindPrevNextFile) {
        AddFolderNeighbour(lastPlayedFile, way == Previous, asModesSay);
        return;
    }
    const bool goesOn =
        way == Next ? PlayNextForward(true, true) : way == Previous && !isAtTop && PlayNextBackward(true, true);
    if (!goesOn)
        asModesSay();
}

void TPlayList::AddFolderNeighbour(const QString& fileName, bool backward, std::function<void()> orElse)
{
    const auto found = std::make_shared<QString>();
    const auto work = [found, fileName, backward, settings = CurrentSettings()] {
        *found = FolderNeighbour(fileName, backward, settings);
    };
    const auto then = [this, found, fileName, backward, orElse, playing = lastPlayedFile] {
        if (playing != lastPlayedFile) // something else was started meanwhile
            return;
        const TWay way = backward ? Previous : Next;
        if (const int listed = IndexOfFile(*found); listed >= 0) {
            Start(listed, ByModes); // damaged ones that are listed in another order would lead to each other for ever
        } else if (!found->isEmpty()) {
            int place = backward ? std::max(IndexOfFile(lastPlayedFile), 0)
                                 : std::max(RowBehindPlayed(), IndexOfFile(fileName) + 1);
            Start(InsertEntry(place, { .FileName = *found, .CameAlong = true }), way);
        } else if (CurrentSettings().RepeatAlbum && Count() > 0) {
            Start(backward ? Count() - 1 : 0, way);
        } else if (orElse) {
            orElse();
        }
    };
    if (InBackground) {
        InBackground(work, then);
    } else {
        work();
        then();
    }
}

// Marks stay where a person has put them, so they don't tell.
int TPlayList::RowToPlay() const
{
    if (hasEnded && !isRowChosen)
        return -1;
    const int last = isRowChosen ? -1 : entries.Find(LastPlayedFile(), searchStart);
    return last >= 0 ? last : entries.Focused();
}

void TPlayList::StayWithOpen() { isRowChosen &= !IsOpen || !IsOpen(); }

void TPlayList::GoToStart()
{
    hasEnded = true;
    const int last = entries.Find(LastPlayedFile(), searchStart); // its row was marked as it began
    isRowChosen &= last >= 0 && entries.Focused() != last;
}

bool TPlayList::PlayLoadedAlbum()
{
    int row = IsPlayQueueShown() ? Focused() : RowToPlay();
    // What plays may stand in this album, too, but tells nothing about where it begins.
    const bool isFresh = row < 0 && (isRowChosen || hasEnded) && queue.Count() == 0;
    if (isFresh && Count() > 0 && !IsRandom())
        row = IsBackward() ? Count() - 1 : std::max(FindPlayable(0, Count() - 1, false), 0);
    if (row >= 0) {
        Start(row);
        return true;
    }
    if (PlayNext(true))
        return true;
    ClearEntryStates();
    SelectRow(-1);
    return PlayNext(true);
}
