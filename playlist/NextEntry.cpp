// Which entry comes next: at the end of an item, by the next and previous commands, and after a failure.
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"

void TPlayList::Start(int index, TWay way)
{
    SelectRow(index);
    lastWay = { GetEntryFileName(index), way };
    PlaySelected();
}

void TPlayList::PlaySelected()
{
    constexpr int remembered = 5120;
    if (Focused() < 0)
        SelectRow(std::min(playPosition, Count() - 1));
    const int index = Focused();
    if (index < 0)
        return;
    const TPlayListEntry entry = At(index); // playing may change the list
    randomHistory += entry.FileName;
    if (randomHistory.size() > remembered)
        randomHistory.removeFirst();
    searchStart = index;
    if (Play)
        Play(entry);
}

bool TPlayList::PlayNext(bool force)
{
    if (PlayQueued())
        return true;
    Select({});
    const bool repeats = CurrentSettings().DirPlayMode == TPlayListSettings::RepeatItem;
    return (repeats && Restart && Restart()) || PlayOther(force);
}

bool TPlayList::PlayQueued()
{
    if (queue.Count() == 0)
        return false;
    const TPlayListEntry entry = queue.At(0);
    if (queue.Count() == 1)
        ClearPlayQueue();
    else
        queue.Remove({ 0 });
    SayChanged();
    if (Play)
        Play(entry);
    return true;
}

bool TPlayList::PlayOther(bool force)
{
    const bool isBackward =
        AlbumPlayMode == ByFolderMode && CurrentSettings().DirPlayMode == TPlayListSettings::Backward;
    return isBackward ? PlayNextBackward(force, false) : PlayNextForward(force, false);
}

// The album's own mode goes before the player's.
bool TPlayList::IsRandom() const
{
    return AlbumPlayMode == AlbumRandom
        || (AlbumPlayMode == ByFolderMode && CurrentSettings().DirPlayMode == TPlayListSettings::Random);
}

// Nothing comes twice before everything came once; then whoever asked clears the marks.
bool TPlayList::PlayRandom()
{
    const int current = Count() > 1 ? GetCurrentIndex() : -1; // a person has had enough of it
    std::vector<int> unplayed;
    for (int i = 0; i < Count(); i++) {
        if (!At(i).Played && i != current)
            unplayed.push_back(i);
    }
    if (unplayed.empty())
        return false;
    Start(unplayed[std::uniform_int_distribution<size_t>(0, unplayed.size() - 1)(random)]);
    return true;
}

// The parts of a joined item have all been played with it.
bool TPlayList::MarkJoinedParts()
{
    const QStringList parts = JoinedParts ? JoinedParts() : QStringList();
    if (parts.size() < 2)
        return false;
    for (const QString& part : parts)
        shown->SetPlayed(IndexOfFile(part), true);
    return true;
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

// The row behind what plays, also when that was removed.
int TPlayList::RowBehindPlayed() const
{
    const int current = GetCurrentIndex();
    return (current >= 0 ? current : IndexOfFile(beforePlayed)) + 1;
}

bool TPlayList::PlayNextForward(bool force, bool folderAtEnds)
{
    const TPlayListSettings settings = CurrentSettings();
    if (PlayQueued())
        return true;
    if (IsRandom())
        return PlayRandom();
    if (Focused() < 0)
        SelectRow(RowBehindPlayed() - 1);
    if (MarkJoinedParts())
        force = false;
    if (Count() == 0)
        return false;

    const int last = Count() - 1;
    int behind = RowBehindPlayed();
    if (Focused() < 0) { // nothing is open: begin with what wasn't played yet
        SelectRow(0);
        behind = std::max(FindPlayable(0, last, false), 0);
    } else if (behind > last && settings.FindPrevNextFile && folderAtEnds) {
        AddFolderNeighbour(lastPlayedFile, false);
        return true;
    }
    int next = behind <= last ? FindPlayable(behind, last, force) : -1;
    if (next < 0 && behind > 0 && settings.RepeatAlbum)
        next = FindPlayable(0, behind - 1, force);
    if (next < 0)
        return false;
    Start(next, folderAtEnds ? Next : ByModes);
    return true;
}

bool TPlayList::PlayNextBackward(bool force, bool folderAtEnds)
{
    const TPlayListSettings settings = CurrentSettings();
    if (IsRandom()) {
        if (randomHistory.endsWith(lastPlayedFile)) // else it came from the queue
            randomHistory.removeLast();
        while (!randomHistory.isEmpty()) {
            if (const int index = IndexOfFile(randomHistory.takeLast()); index >= 0) {
                Start(index, Previous);
                return true;
            }
        }
        return PlayNext(true);
    }
    if (Count() == 0)
        return true;

    const int current = GetCurrentIndex();
    if (Focused() < 0)
        SelectRow(std::max(current, 0));
    if (current == 0 && settings.FindPrevNextFile && folderAtEnds) {
        AddFolderNeighbour(lastPlayedFile, true);
        return true;
    }
    const int before = (current >= 0 ? current : RowBehindPlayed()) - 1;
    int next = before >= 0 ? FindPlayable(before, 0, force) : -1;
    if (next < 0)
        next = FindPlayable(Count() - 1, std::max(current, 0), force);
    if (next >= 0)
        Start(next, folderAtEnds ? Previous : ByModes);
    return true;
}

// ---- past what doesn't play -----------------------------------------------------------------------

TPlayList::TWay TPlayList::WayToPlayed() const
{
    return lastWay.first == lastPlayedFile ? lastWay.second : ByModes; // else it wasn't started from here
}

bool TPlayList::IsGoingBack() const { return WayToPlayed() == Previous; }

// A damaged file between two good ones holds nobody: the way leads on as it led there.
void TPlayList::PlayPastFailure()
{
    const auto asModesSay = [this] {
        if (PlayQueued() || PlayOther(false)) // what has failed can't be repeated
            return;
        ClearEntryStates();
        PlayOther(true);
    };
    const TWay way = WayToPlayed();
    const bool isAtTop = !IsRandom() && GetCurrentIndex() == 0;
    if (way == Previous && isAtTop && CurrentSettings().FindPrevNextFile) {
        AddFolderNeighbour(lastPlayedFile, true, asModesSay);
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
    const auto then = [this, found, backward, orElse, playing = lastPlayedFile] {
        if (playing != lastPlayedFile) // something else was started meanwhile
            return;
        const TWay way = backward ? Previous : Next;
        if (const int listed = IndexOfFile(*found); listed >= 0) {
            Start(listed, ByModes); // damaged ones that are listed in another order would lead to each other for ever
        } else if (!found->isEmpty()) {
            int place = backward ? std::max(GetCurrentIndex(), 0) : RowBehindPlayed();
            Start(InsertEntry(place, { *found }), way);
        } else if (CurrentSettings().RepeatAlbum) {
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

bool TPlayList::PlayLoadedAlbum()
{
    if (Focused() >= 0) {
        PlaySelected();
        return true;
    }
    if (PlayNext(true))
        return true;
    ClearEntryStates();
    SelectRow(-1);
    return PlayNext(true);
}
