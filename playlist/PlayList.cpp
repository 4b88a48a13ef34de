#include "playlist/PlayList.h"

#include "playlist/FolderFiles.h"
#include "playlist/PlayListWriter.h"

#include "core/AppPaths.h"
#include "core/Extensions.h"
#include "platform/text/FileName.h"

#include <QRegularExpression>

#include <set>

TPlayList::TPlayList()
    : random(std::random_device()())
{
}

TPlayList::TUpdate::TUpdate(TPlayList& list)
    : list(list)
{
    list.updates++;
}

TPlayList::TUpdate::~TUpdate()
{
    if (--list.updates == 0 && std::exchange(list.changedMeanwhile, false))
        list.SayChanged();
}

void TPlayList::SayChanged()
{
    if (updates > 0) {
        changedMeanwhile = true;
        return;
    }
    if (Changed)
        Changed();
    if (ShowNumber)
        ShowNumber();
}

int TPlayList::IndexOfFile(const QString& fileName) const { return shown->Find(fileName, searchStart); }

QString TPlayList::GetTitleOfFile(const QString& fileName) const { return GetEntryTitle(shown->FindLast(fileName)); }

int TPlayList::GetLengthOfFile(const QString& fileName) const { return At(shown->FindLast(fileName)).LengthMs; }

int TPlayList::GetCurrentIndex() const { return IsOpen && IsOpen() ? IndexOfFile(LastPlayedFile()) : -1; }

int TPlayList::AddEntry(TPlayListEntry entry) { return AddEntries({ std::move(entry) }).front(); }

int TPlayList::InsertEntry(int& position, TPlayListEntry entry)
{
    const int before = Count();
    const int index = AddEntries({ std::move(entry) }, position).front();
    if (position >= 0 && Count() > before)
        position = index + 1;
    return index;
}

std::vector<int> TPlayList::AddEntries(std::vector<TPlayListEntry> added, int position)
{
    const TPlayListSettings settings = CurrentSettings();
    for (TPlayListEntry& entry : added) {
        if (entry.Title.isEmpty())
            entry.Title = DisplayNameOfPath(entry.FileName);
    }
    const int before = Count();
    const bool isAboveStarted = shown == &entries && position >= 0 && position <= searchStart;
    const std::vector<int> where = shown->Insert(position, std::move(added), settings.CheckPlayListDuplicate);
    if (isAboveStarted && !lastPlayedFile.isEmpty())
        searchStart += Count() - before;
    if (settings.AutoGetPlayListTitle) {
        for (const int index : where) {
            if (At(index).LengthMs == 0 && !At(index).HasOwnTitle())
                ReadEntryTag(index, false);
        }
    }
    SayChanged();
    return where;
}

void TPlayList::AddFiles(const QStringList& names, bool addOnly)
{
    const TUpdate update(*this);
    const TPlayListSettings settings = CurrentSettings();
    for (const QString& name : names) {
        if (auto several = EntriesOfName(name, settings)) {
            AddEntries(std::move(*several));
        } else if (addOnly) {
            AddEntry({ name });
        } else if (!IsSkinFile(name)) {
            const int index = shown->Insert(-1, { { name } }, false).front();
            if (settings.AutoGetPlayListTitle)
                ReadEntryTag(index, false);
            SayChanged();
        }
    }
}

void TPlayList::SetEntries(std::vector<TPlayListEntry> all)
{
    shown->Clear();
    shown->Insert(0, std::move(all), false);
    LeadOnWhatPlays(*shown);
    isRowChosen = true;
    SayChanged();
}

void TPlayList::SetAlbumEntries(TEntryList all)
{
    entries = std::move(all);
    LeadOnWhatPlays(entries);
    searchStart = 0;
    isRowChosen = true;
    SayChanged();
}

void TPlayList::RenewAlbumEntries(TEntryList all)
{
    LeadOnWhatPlays(all);
    KeepPlace(all.TakeOver(entries));
    entries = std::move(all);
    searchStart = std::max(entries.Find(lastPlayedFile, searchStart), 0);
    isRowChosen &= entries.Focused() >= 0;
    SayChanged();
}

// Where several entries have one file, the title goes to the last that lacks it.
void TPlayList::SetEntryTitle(const QString& fileName, const QString& title)
{
    const std::vector<int> same = title.isEmpty() ? std::vector<int>() : shown->FindAll(fileName);
    const auto last = std::find_if(same.rbegin(), same.rend(), [&](int index) { return At(index).Title != title; });
    if (last == same.rend())
        return;
    shown->LearnTitle(*last, title);
    SayChanged();
}

void TPlayList::SetEntryState(const QString& fileName, bool played)
{
    entries.SetPlayed(entries.Find(fileName, searchStart), played);
    SayChanged();
}

void TPlayList::ClearEntryStates()
{
    for (int i = 0; i < Count(); i++)
        shown->SetPlayed(i, false);
    SayChanged();
}

void TPlayList::SetEntryFileName(int index, const QString& fileName)
{
    const int row = index < 0 ? Focused() : index;
    KeepPlace({ row });
    shown->SetFileName(row, fileName);
    SayChanged();
}

void TPlayList::FileWasRenamed(const QString& from, const QString& to)
{
    for (TEntryList* list : { &entries, &queue }) {
        for (const int row : list->FindAll(from)) {
            if (list->At(row).Title == NameInFolder(from)) // it only repeats the old name
                list->SetTitle(row, NameInFolder(to));
            list->SetFileName(row, to);
        }
    }
    for (QStringList* names : { &LastViewFiles, &randomHistory })
        std::ranges::replace(*names, from, to);
    for (QString* name : { &lastPlayedFile, &playsOn, &beforePlayed, &lastWay.first }) {
        if (*name == from)
            *name = to;
    }
    SayChanged();
}

void TPlayList::LeadOn(int index, const TPlayListEntry& found)
{
    shown->LeadOn(index, found);
    SayChanged();
}

// Servers that carry the same. Channels come in M3U lists, and different stations have names of their own: there a
// person chooses, also after having looked at another list.
static bool AreOfOneStation(const std::vector<TPlayListEntry>& found)
{
    static const QRegularExpression numbers("\\d+");
    const auto name = [](const TPlayListEntry& entry) { return entry.ShownTitle().remove(numbers); };
    return std::ranges::all_of(
        found, [&](const TPlayListEntry& entry) { return !entry.Listed.List && name(entry) == name(found.front()); });
}

std::vector<int> TPlayList::Unfold(const QString& fileName, std::vector<TPlayListEntry> found)
{
    const TUpdate update(*this);
    const TEntryList::TRevision before = shown->Revision();
    const int place = IndexOfFile(fileName);
    const bool isStation = IsWebAddress(fileName) && AreOfOneStation(found);
    const auto fresh = std::make_shared<TStation>(TStation { place < 0 ? TPlayListEntry { fileName } : At(place) });
    const auto station = At(place).Station ? At(place).Station : fresh; // a server may lead to others
    for (TPlayListEntry& entry : found)
        entry.Station = isStation ? station : nullptr;
    RemoveEntry(place);
    const int others = Count();
    const std::vector<int> places = AddEntries(std::move(found), place);
    if (isStation) {
        station->Servers += size_t(Count() - others) - (station != fresh); // else they were listed already
        shown->WasOnlyLearned(before);
    }
    return places;
}

// A list that is loaded names what it was found behind.
void TPlayList::LeadOnWhatPlays(TEntryList& list) const
{
    if (foundLast.OwnName.isEmpty() || foundLast.FileName != lastPlayedFile)
        return;
    for (const int row : list.FindAll(foundLast.OwnName))
        list.LeadOn(row, foundLast);
}

void TPlayList::RetitleEntry(int index, const QString& title)
{
    retitled.insert(GetEntryFileName(index));
    shown->SetTitle(index, title);
    SayChanged();
}

void TPlayList::SetEntryLength(int index, int lengthMs)
{
    shown->SetLength(index, lengthMs);
    if (lengthMs > 0 && At(index).Station) { // a list of songs on the web: a person comes back to this one
        shown->KeepSongsOf(At(index).Station);
        foundLast = {};
    }
    SayChanged();
}

void TPlayList::ReadEntryTag(int index, bool isWish)
{
    if (!ReadTags || index < 0 || index >= Count())
        return;
    retitled.remove(GetEntryFileName(index));
    ReadTags(GetEntryFileName(index), isWish);
}

void TPlayList::TakeTags(const QString& fileName, const QString& title, int lengthMs, bool replacesTitles, bool isEdit)
{
    replacesTitles &= !retitled.contains(fileName);
    for (TEntryList* list : { &entries, &queue }) {
        for (const int index : list->FindAll(fileName)) {
            if (!title.isEmpty() && (replacesTitles || !list->At(index).HasOwnTitle()))
                list->At(index).CameAlong || !isEdit ? list->LearnTitle(index, title) : list->SetTitle(index, title);
            if (lengthMs > 0)
                list->SetLength(index, lengthMs);
        }
    }
    SayChanged();
}

// What plays goes on when its entry is removed, and so does the list from there.
void TPlayList::KeepPlace(const std::vector<int>& removed)
{
    int kept = CameFromQueue() ? -1 : entries.Find(lastPlayedFile, searchStart); // also when it was closed before
    if (kept < 0)
        kept = entries.Find(beforePlayed, searchStart);
    if (shown != &entries || kept < 0)
        return;
    const std::set<int> gone(removed.begin(), removed.end());
    if (!gone.contains(kept))
        return;
    while (gone.contains(kept))
        kept--;
    beforePlayed = GetEntryFileName(kept);
}

void TPlayList::RemoveEntries(const std::vector<int>& indexes)
{
    KeepPlace(indexes);
    if (shown == &entries)
        searchStart -= int(std::ranges::count_if(indexes, [this](int row) { return row >= 0 && row < searchStart; }));
    shown->Remove(indexes);
    isRowChosen &= entries.Focused() >= 0; // else it went with them
    SayChanged();
}

void TPlayList::RemoveEntryOfFile(const QString& fileName) { RemoveEntry(IndexOfFile(fileName)); }

void TPlayList::Clear()
{
    shown->Clear();
    SayChanged();
}

void TPlayList::MoveEntry(int from, int to)
{
    shown->Move(from, to);
    SayChanged();
}

bool TPlayList::MoveSelection(int delta)
{
    const bool hasMoved = shown->MoveSelection(delta);
    SayChanged();
    return hasMoved;
}

void TPlayList::Sort(TTextList::TSortMode mode)
{
    shown->Sort(mode);
    SayChanged();
}

bool TPlayList::WritePlaylist(TListFormat format, QString& fileName, bool onlySelected, QString* error) const
{
    const std::vector<TPlayListEntry> written = shown->Copy(onlySelected);
    return WriteListFile(format, fileName, written, RowThatWasFocused(written), error);
}

void TPlayList::Select(const std::vector<int>& indexes)
{
    shown->Select(indexes);
    SayChanged();
}

void TPlayList::Focus(int index)
{
    shown->Focus(index);
    SayChanged();
}

void TPlayList::SelectRow(int index)
{
    isRowChosen |= index >= 0 && shown == &entries;
    shown->Focus(index);
    shown->Select({ index });
    SayChanged();
}

void TPlayList::QueueEntry(int index)
{
    if (index < 0 || index >= Count())
        return;
    TPlayListEntry entry = At(index);
    entry.Played = false;
    queue.Insert(-1, { std::move(entry) }, false);
    SayChanged();
}

void TPlayList::ClearPlayQueue()
{
    queue.Clear();
    shown = &entries;
    SayChanged();
}

void TPlayList::ShowPlayQueue(bool show)
{
    shown = show ? &queue : &entries;
    SayChanged();
}

void TPlayList::SetPlayPosition(int index)
{
    if (index < 0 || index >= Count())
        return;
    playPosition = index;
    SelectRow(index);
}

void TPlayList::RememberPlayedFile(const QString& fileName)
{
    constexpr int kept = 30, keptInHistory = 5120;
    if (!fileName.isEmpty()) {
        LastViewFiles.removeAll(fileName);
        LastViewFiles += fileName;
        while (LastViewFiles.size() > kept)
            LastViewFiles.removeFirst();
        if (!randomHistory.endsWith(fileName)) // else it is opened anew
            randomHistory += fileName;
        if (randomHistory.size() > keptInHistory)
            randomHistory.removeFirst();
    }
    lastPlayedFile = fileName;
    if (const TPlayListEntry& entry = At(IndexOfFile(fileName)); !entry.FoundBehind().isEmpty()) {
        foundLast = entry;
        foundLast.OwnName = entry.FoundBehind();
    }
    playsOn.clear();
    isRowChosen = hasEnded = false;
    if (!CameFromQueue())
        beforePlayed.clear();
    entries.SetHadTurn(entries.Find(fileName, searchStart));
    drawn = random();
    SayChanged();
}

void TPlayList::TryFile(const QString& fileName)
{
    const QString playing = LastPlayedFile();
    RememberPlayedFile(fileName);
    playsOn = playing;
}
