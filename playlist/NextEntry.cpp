// Which entry comes next: at the end of an item, by the next and previous commands, and after a failure.
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"

void TPlayList::Start(int index)
{
    SelectRow(index);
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
    if (queue.Count() > 0) {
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

    Select({});
    TPlayListSettings::TDirPlayMode mode = CurrentSettings().DirPlayMode;
    if (mode == TPlayListSettings::RepeatItem)
        return (Restart && Restart()) || PlayNextForward(force, false);
    if (AlbumPlayMode != ByFolderMode)
        mode = AlbumPlayMode == AlbumRandom ? TPlayListSettings::Random : TPlayListSettings::Forward;
    switch (mode) {
    case TPlayListSettings::Random:
        return PlayRandom();
    case TPlayListSettings::Backward:
        return PlayNextBackward(force, false);
    default:
        return PlayNextForward(force, false);
    }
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

bool TPlayList::PlayNextForward(bool force, bool folderAtEnds)
{
    const TPlayListSettings settings = CurrentSettings();
    if (queue.Count() > 0)
        return PlayNext(true);
    if (IsRandom())
        return PlayRandom();
    if (Focused() < 0)
        SelectRow(GetCurrentIndex());
    if (MarkJoinedParts())
        force = false;
    if (Count() == 0)
        return false;

    const int last = Count() - 1;
    int current = GetCurrentIndex();
    if (Focused() < 0) { // nothing is open: begin with what wasn't played yet
        SelectRow(0);
        current = std::max(FindPlayable(0, last, false), 0) - 1;
    } else if (current == last && settings.FindPrevNextFile && folderAtEnds) {
        AddFolderNeighbour(GetEntryFileName(current), false);
        return true;
    }
    int next = current < last ? FindPlayable(current + 1, last, force) : -1;
    if (next < 0 && current >= 0 && settings.RepeatAlbum)
        next = FindPlayable(0, current, force);
    if (next < 0)
        return false;
    Start(next);
    return true;
}

bool TPlayList::PlayNextBackward(bool force, bool folderAtEnds)
{
    const TPlayListSettings settings = CurrentSettings();
    if (IsRandom()) {
        if (!randomHistory.isEmpty())
            randomHistory.removeLast(); // what plays now
        while (!randomHistory.isEmpty()) {
            if (const int index = IndexOfFile(randomHistory.takeLast()); index >= 0) {
                Start(index);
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
        AddFolderNeighbour(GetEntryFileName(0), true);
        return true;
    }
    int next = current > 0 ? FindPlayable(current - 1, 0, force) : -1;
    if (next < 0)
        next = FindPlayable(Count() - 1, std::max(current, 0), force);
    if (next >= 0)
        Start(next);
    return true;
}

void TPlayList::AddFolderNeighbour(const QString& fileName, bool backward)
{
    const auto found = std::make_shared<QString>();
    const auto work = [found, fileName, backward, settings = CurrentSettings()] {
        *found = FolderNeighbour(fileName, backward, settings);
    };
    const auto then = [this, found, backward, playing = lastPlayedFile] {
        if (found->isEmpty() || playing != lastPlayedFile) // or something else was started meanwhile
            return;
        int index = IndexOfFile(*found), place = std::max(GetCurrentIndex() + (backward ? 0 : 1), 0);
        if (index < 0)
            index = InsertEntry(place, { *found });
        Start(index);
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
