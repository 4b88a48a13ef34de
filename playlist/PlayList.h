// The entries that the player works through, and which comes next. No widgets: the window shows it.
// Everything here runs on the interface thread.
#pragma once

#include "playlist/PlayListSettings.h"
#include "playlist/PlayListWriter.h"

#include <QSet>
#include <QStringList>

#include <functional>
#include <random>

class TPlayList {
public:
    TPlayList();
    TPlayList(const TPlayList&) = delete;

    // The list that is shown: the play list, or the queue. An index outside it reads as empty and changes nothing.
    int Count() const { return shown->Count(); }
    const TPlayListEntry& At(int index) const { return shown->At(index); }
    QString GetEntryFileName(int index) const { return At(index).FileName; }
    QString GetEntryTitle(int index) const { return At(index).ShownTitle(); }
    const TEntryList& Entries() const { return *shown; }
    const TEntryList& AlbumEntries() const { return entries; } // also while the queue is shown

    int IndexOfFile(const QString& fileName) const; // the entry started last goes before others of its name
    QString GetTitleOfFile(const QString& fileName) const;
    int GetLengthOfFile(const QString& fileName) const;
    int GetCurrentIndex() const; // -1 while nothing is open

    // Adding. With "CheckPlayListDuplicate" an entry that is listed already only becomes unplayed again.
    int AddEntry(TPlayListEntry entry);                   // where it stands now
    int InsertEntry(int& position, TPlayListEntry entry); // moves on behind it, so that a series keeps its order
    std::vector<int> AddEntries(std::vector<TPlayListEntry> entries, int position = -1); // many at once: much faster
    void AddFiles(const QStringList& names, bool addOnly); // folders and lists too; may block: see FolderFiles.h
    void SetEntries(std::vector<TPlayListEntry> entries);  // all of them, the same name twice included
    void SetAlbumEntries(TEntryList all);                  // a long list is best made by a worker
    void RenewAlbumEntries(TEntryList all);                // of the same album, which goes on playing

    void SetEntryTitle(const QString& fileName, const QString& title); // as it becomes known while playing
    void SetEntryState(const QString& fileName, bool played);
    void ClearEntryStates();
    void SetEntryFileName(int index, const QString& fileName);   // negative: the focused entry
    void FileWasRenamed(const QString& from, const QString& to); // on the disk
    void LeadOn(int index, const TPlayListEntry& found); // to the only item behind it, such as a station's stream
    // All that an entry stands for takes its place, since it plays. Lists of others go on naming a station, not its
    // servers.
    std::vector<int> Unfold(const QString& fileName, std::vector<TPlayListEntry> found);
    void RetitleEntry(int index, const QString& title);
    void SetEntryLength(int index, int lengthMs);
    void ReadEntryTag(int index, bool isWish = true); // asks by `ReadTags`; the answer comes here:
    void TakeTags(const QString& fileName, const QString& title, int lengthMs, bool replacesTitles,
        bool isEdit = true); // else a person has only looked at the list, and its file may stay as it is

    void RemoveEntry(int index) { RemoveEntries({ index }); }
    void RemoveEntries(const std::vector<int>& indexes);
    void RemoveEntryOfFile(const QString& fileName);
    void Clear();
    void MoveEntry(int from, int to);
    bool MoveSelection(int delta); // false: one of them would leave the list
    void Sort(TTextList::TSortMode mode);

    // See PlayListWriter.h. `fileName` comes back with its extension.
    bool WritePlaylist(TListFormat format, QString& fileName, bool onlySelected, QString* error = nullptr) const;

    // The window sets them, the rules read them and set them too.
    std::vector<int> Selected() const { return shown->Selected(); }
    void Select(const std::vector<int>& indexes);
    int Focused() const { return shown->Focused(); }
    void Focus(int index);     // and leave the selection
    void SelectRow(int index); // choose it: focus it, and select it alone

    // What plays before the list is asked again.
    const TEntryList& PlayQueue() const { return queue; }
    void QueueEntry(int index);
    void ClearPlayQueue();
    void ShowPlayQueue(bool show);
    bool IsPlayQueueShown() const { return shown == &queue; }

    // What begins by itself when the open item ends; an empty one: nothing does, or that item again, or it isn't
    // certain. Asking changes nothing, and the answer stays the same until something else does.
    TPlayListEntry NextEntry() const;

    // Begins the one that comes next. False: nothing was started.
    void PlaySelected();                                 // the focused entry
    bool PlayNext(bool force);                           // at the end of an item; without `force` only unplayed ones
    bool PlayNextForward(bool force, bool folderAtEnds); // the next command: (true, true)
    bool PlayNextBackward(bool force, bool folderAtEnds);
    void ShowPlaying();                                   // selects what has begun, unless the list is in use
    void PlayPastFailure(std::function<void()> listEnds); // what was started last doesn't play
    bool IsGoingBack() const;                             // the previous command led to it
    bool HasOnlyNeighbours() const;                       // of one opened file, which were looked at since
    bool PlayLoadedAlbum();                               // the entry below, else whatever comes next
    void GoToStart();      // all of it was played: for its next turn, unless a person has chosen a row meanwhile
    int RowToPlay() const; // of the album: what played last, unless another row was chosen since; -1: none
    void StayWithOpen();   // at the program's end: that row is what is open, whatever was chosen or searched meanwhile

    // Beyond an end of the list: the file next to that one in its folder. Without one a repeated album goes round.
    void AddFolderNeighbour(const QString& fileName, bool backward, std::function<void()> orElse = {});

    enum TAlbumPlayMode { ByFolderMode, AlbumRandom, AlbumSequential };
    TAlbumPlayMode AlbumPlayMode = ByFolderMode; // stored with the album
    void ClearRandomHistory() { randomHistory.clear(); }

    void SetPlayPosition(int index); // what plays when nothing is focused
    void ResetSearchStart() { searchStart = 0; }

    // The engine calls it for every item that it starts.
    void RememberPlayedFile(const QString& fileName);
    void TryFile(const QString& fileName); // it may be missing, and what plays plays on then
    const QString& LastPlayedFile() const { return playsOn.isEmpty() ? lastPlayedFile : playsOn; }
    QStringList LastViewFiles; // the last 30 of them, the oldest first; the owner stores them

    // What it asks of the player.
    std::function<TPlayListSettings()> Settings;
    std::function<void(const TPlayListEntry&)> Play;
    std::function<bool()> Restart;            // what is open, from its start; false: nothing is
    std::function<bool()> IsOpen;             // an item is open, or being opened
    std::function<QStringList()> JoinedParts; // the files that play as one with the open one
    std::function<void(const QString& fileName, bool isWish)> ReadTags; // a person's, or it comes of itself
    // Runs `work` where it may block, then `then` here. Unless set, both run at once.
    std::function<void(std::function<void()> work, std::function<void()> then)> InBackground;
    std::function<bool()> IsInUse;    // somebody works in the list: what begins by itself leaves marks and place alone
    std::function<void()> Changed;    // entries, marks or selection
    std::function<void()> ShowNumber; // of what plays, which may stand elsewhere now

    // While one lives, `Changed` waits.
    class TUpdate {
    public:
        explicit TUpdate(TPlayList& list);
        ~TUpdate();
        TUpdate(const TUpdate&) = delete;

    private:
        TPlayList& list;
    };

private:
    enum TWay { ByModes, Queued, Next, Previous }; // to an entry; the latter two are a person's commands
    void ReturnToPlaying(TWay opposite, int next);
    void LeadOnWhatPlays(TEntryList& list) const;

    TPlayListSettings CurrentSettings() const { return Settings ? Settings() : TPlayListSettings(); }
    void SayChanged();
    void Begin(TPlayListEntry entry, TWay way);
    void BeginRow(int index, TWay way);
    void Start(int index, TWay way = ByModes);
    TWay WayToPlayed() const;
    bool CameFromQueue() const;
    bool IsRandom() const;
    bool IsBackward() const;
    bool PlayQueued();
    bool PlayOther(bool force); // as the modes say
    QString MarkJoinedParts();
    int PlaceInList() const;
    int RowBehindPlayed() const;
    int FindPlayable(int from, int to, bool force) const;
    int FindForward(bool force) const; // these say which row, -1: none
    int FindBackward(bool force) const;
    int FindRandom(bool anew = false) const;
    int FindByModes(bool force) const;
    void KeepPlace(const std::vector<int>& removed);

    TEntryList entries;
    TEntryList queue;
    TEntryList* shown = &entries;

    QStringList randomHistory; // what was started, the oldest first
    QString lastPlayedFile;    // the rules go on from there
    QString playsOn;           // what plays, while that is a missing file which was only tried
    QString beforePlayed; // where the list goes on when that was removed, or came from the queue: behind this entry
    std::pair<QString, TWay> lastWay; // and the file to which it led
    TPlayListEntry foundLast;         // of what was played, the last that was found behind another
    QSet<QString> retitled;           // files that got a title by hand since their tags were asked for
    int searchStart = 0;
    int playPosition = 0;
    bool keepsMarks = false;  // while what was started last plays
    bool isRowChosen = false; // since it was started; an album that is loaded brings one
    bool hasEnded = false;    // the album, and nothing was started since
    int updates = 0;
    bool changedMeanwhile = false;
    std::mt19937 random;
    size_t drawn = random(); // decides what comes next in random order; another one is drawn when it begins
};
