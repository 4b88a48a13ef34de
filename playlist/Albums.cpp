#include "playlist/Albums.h"

#include "core/texts/MessageTable.h"
#include "platform/disc/DiscTrack.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "playlist/AlbumFile.h"
#include "playlist/FindNames.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"

#include <QDir>
#include <QPointer>
#include <QSet>

#include <cerrno>

constexpr TMessage baseAlbum { "BaseAlbum", "(기본 목록)" };
constexpr TMessage tempPlayQueue { "TempPlayQueue", "[재생 대기열]" };

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds startsAfter = 100ms, savesAfter = 700ms, longestFarewell = 3s;

// Of an own list, whose tags weren't read yet. Lists of others stay as they are.
QStringList SongsWithoutTags(const TEntryList& entries, const QString& file, const TPlayListSettings& settings)
{
    QStringList names;
    if (!settings.AutoGetPlayListTitle || !file.endsWith(u".vpl", Qt::CaseInsensitive))
        return names;
    for (int row = 0; row < entries.Count(); row++) {
        const TPlayListEntry& entry = entries.At(row);
        const bool isFile = entry.FileName.startsWith(u'/') && !IsDiscTrack(entry.FileName);
        if (entry.LengthMs == 0 && !entry.HasOwnTitle() && isFile && settings.IsSong(entry.FileName))
            names += entry.FileName;
    }
    return names;
}

bool IsOver(const std::shared_future<void>& job) { return job.wait_for(0s) == std::future_status::ready; }

} // namespace

struct TAlbums::TSaving {
    TAlbum Album;
    std::vector<TPlayListEntry> Entries;
    std::function<void()> Written;
    bool IsEdited = true;                         // else something has only played
    std::shared_ptr<TFileSighting> Sighting = {}; // none: whatever the file holds is to be replaced
    std::shared_future<void> Done = {};

    // The worker's, until it is done.
    QString File = {}; // with the extension that it was given
    bool IsWritten = false;
    bool IsStale = false; // what is shown: somebody else has changed the file, and it must be read again
    QString Error = {};

    void Run()
    {
        File = Album.File;
        IsWritten = Keep() || !IsEdited; // a list stays in its file, also where a mark can't be written
        if (IsWritten)
            Entries = {}; // here rather than on the interface thread
    }

    // An editor or another window may have changed the file, or its disk was away. What they added stays. Who has only
    // played something replaces no list of somebody else, and in one of the player's own only what has played.
    bool Keep()
    {
        const size_t own = Entries.size();
        const bool isOutdated = Sighting && Sighting->IsOutdated();
        IsStale = isOutdated && !IsEdited;
        if (!IsEdited && !KeepsWhatPlayed(ListFileName(TListFormat::ByExtension, File)))
            return false;
        if (isOutdated && !(IsEdited ? AddUnlisted(Entries, File) : MarkPlayed(Entries, File))) {
            Error = File;
            return false;
        }
        IsStale |= Entries.size() > own;
        const TListFormat format = Album.IsOfLibrary() ? TListFormat::M3u : TListFormat::ByExtension;
        if (!WriteListFile(format, File, Entries, RowThatWasFocused(Entries), &Error))
            return false;
        if (Sighting && !IsStale) // else the list lacks them until it is read again
            Sighting->Note();
        return true;
    }
};

TAlbums::TAlbums(TPlayList& list, TSettingsStore& settings)
    : list(list)
    , settings(settings)
    , store(settings)
{
    album.Name = settings.OpenIdentity().ReadString("LastAlbumName");
    if (!album.IsOfLibrary() && !store.Has(album.Name))
        album.Name = TAlbum::DefaultName;
    album = Find(album.Name);
    const bool startsEmpty = album.IsDefault() && settings.Options().Get<TPlayListOptions>().EmptyPlayList;
    if (!startsEmpty && !album.IsOfLibrary())
        list.SetEntries(store.ReadEntries(album.Name));
    list.AlbumPlayMode = TPlayList::TAlbumPlayMode(album.PlayMode);
    if (startsEmpty)
        state = Read;
    else
        savedRevision = list.AlbumEntries().Revision();
    list.Changed = [this] { ListChanged(); };

    saving.setSingleShot(true);
    saving.setInterval(savesAfter);
    connect(&saving, &QTimer::timeout, this, &TAlbums::SaveAlbum);
    starting.setSingleShot(true);
    starting.start(startsAfter);
    connect(&starting, &QTimer::timeout, this, &TAlbums::Start);
}

void TAlbums::Start()
{
    const bool isWanted = showings == 0 && state == Reading; // else something was opened meanwhile
    if (isWanted && !album.IsOfLibrary())
        ReadFile();
    RefreshAlbumList([this] {
        if (showings == 0 && album.IsOfLibrary()) {
            album = Find(album.Name);
            ReadFile();
        }
    });
}

TAlbums::~TAlbums()
{
    list.Changed = nullptr;
    SaveFailed = nullptr;
    AlbumsChanged = nullptr;
    SaveAlbum();
    const auto deadline = std::chrono::steady_clock::now() + longestFarewell;
    for (const auto& each : std::vector(savings)) {
        if (each->Done.wait_until(deadline) == std::future_status::ready)
            Finish(each);
    }
}

TPlayListSettings TAlbums::ListSettings() const { return list.Settings ? list.Settings() : TPlayListSettings(); }

void TAlbums::ListChanged()
{
    if (savedRevision != list.AlbumEntries().Revision() && !saving.isActive())
        saving.start();
    if (list.IsPlayQueueShown() && list.Count() == 0) {
        list.ClearPlayQueue(); // and this is called again
        return;
    }
    const std::pair queue(list.PlayQueue().Count() > 0, list.IsPlayQueueShown());
    const bool isOther = queue != std::pair(hadQueue, showedQueue);
    std::tie(hadQueue, showedQueue) = queue;
    if (isOther && AlbumsChanged)
        AlbumsChanged();
    if (EntriesChanged)
        EntriesChanged();
}

void TAlbums::OnFile(const QString& file, std::function<void()> work, std::function<void()> then)
{
    const auto done = std::make_shared<std::promise<void>>();
    const TTurn before = std::exchange(turns[file], { done->get_future().share(), ++jobs });
    RunInBackground(
        [before, done, work = std::move(work)] {
            if (before.Done.valid())
                before.Done.wait();
            work();
            done->set_value();
        },
        [alive = QPointer(this), then = std::move(then)] {
            if (alive && then)
                then();
        });
}

// ---- which there are ------------------------------------------------------------------------------

QString TAlbums::Caption(const QString& name)
{
    return name == QueueName          ? tempPlayQueue.Text()
        : name == TAlbum::DefaultName ? baseAlbum.Text()
                                      : ReadableNames(name);
}

QStringList TAlbums::MenuNames() const
{
    QStringList names = store.Names();
    for (const TAlbum& each : library)
        names += each.Name;
    return names;
}

QStringList TAlbums::BoxNames() const
{
    QStringList names = MenuNames();
    if (!names.contains(TAlbum::DefaultName))
        names.prepend(TAlbum::DefaultName);
    if (list.PlayQueue().Count() > 0)
        names.prepend(QueueName);
    return names;
}

QString TAlbums::AlbumName() const { return list.IsPlayQueueShown() ? QueueName : album.Name; }

TAlbum TAlbums::Find(const QString& name) const
{
    const auto listed = std::ranges::find(library, name, &TAlbum::Name);
    return listed != library.end() ? *listed : name.startsWith(u'*') ? TAlbum { name } : store.Read(name);
}

bool TAlbums::IsNameFree(const QString& name) const
{
    const QStringList kept { TAlbum::DefaultName, QueueName, Caption(TAlbum::DefaultName), Caption(QueueName) };
    return !name.isEmpty() && !name.startsWith(u'*') && !kept.contains(name, Qt::CaseInsensitive) && !store.Has(name);
}

bool TAlbums::IsFileFree(const QString& file) const
{
    const QString path = QDir::cleanPath(file);
    return std::ranges::none_of(BoxNames(),
        [&](const QString& name) { return !QDir::cleanPath(Find(name).File).compare(path, Qt::CaseInsensitive); });
}

void TAlbums::RefreshAlbumList(std::function<void()> then)
{
    struct TLook {
        QStringList Listed; // in the folder
        QStringList Gone;   // of the albums' files
        std::vector<TAlbum> Library;
    };
    QStringList files;
    for (const QString& name : store.Names())
        files += store.Read(name).File;
    std::erase_if(turns, [](const auto& turn) { return IsOver(turn.second.Done); });

    const auto work = [files, folder = PlayListFolder(), lists = ListSettings()] {
        TLook look;
        look.Gone = files;
        for (const FileEntry& file : ListFolder(folder)) {
            if (!file.IsFolder && IsPlaylistFile(file.Name, false, lists))
                look.Listed += file.Name;
        }
        look.Gone.removeIf(
            [](const QString& file) { return file.isEmpty() || LookAt(file) || errno != ENOENT || IsDiskAway(file); });
        look.Library = ReadLibraryAlbums();
        return look;
    };
    // What the worker saw of a file that was being written or deleted is no longer true.
    QSet<QString> busy;
    for (const auto& [file, turn] : turns)
        busy += file;
    const auto take = [this, then, busy, jobsBefore = jobs](TLook look) {
        const auto isSettled = [&](const QString& file) {
            const auto turn = turns.find(file);
            return !busy.contains(file) && (turn == turns.end() || turn->second.Number <= jobsBefore);
        };
        library = std::move(look.Library);
        QStringList unknown = look.Listed;
        QSet<QString> known { Find(TAlbum::DefaultName).File };
        for (const QString& name : store.Names())
            known += store.Read(name).File;
        const auto goesOn = [&](const QString& file) { // a sheet that was changed does so in the list beside it
            const QString beside = ListFileName(TListFormat::ByExtension, file);
            return beside != file && known.contains(beside);
        };
        unknown.removeIf([&](const QString& file) { return known.contains(file) || goesOn(file); });
        for (const QString& name : store.Names()) {
            const QString file = store.Read(name).File;
            const bool isInUse = name == album.Name && list.AlbumEntries().Count() > 0;
            if (!isInUse && isSettled(file) && (look.Gone.contains(file) || goesOn(file)))
                store.Delete(name);
        }
        for (const QString& file : std::as_const(unknown)) {
            QString stem = WithExtension(NameInFolder(file), u"");
            if (stem.startsWith(u'*'))
                stem[0] = u'_';
            QString name = stem;
            for (int number = 1; !IsNameFree(name); number++)
                name = stem + u'(' + QString::number(number) + u')';
            if (isSettled(file))
                store.Write({ name, file });
        }
        if (!store.Has(TAlbum::DefaultName) && look.Listed.contains(Find(TAlbum::DefaultName).File))
            store.Write(Find(TAlbum::DefaultName));
        if (!BoxNames().contains(album.Name, Qt::CaseInsensitive))
            Show(Find(TAlbum::DefaultName), true);
        if (AlbumsChanged)
            AlbumsChanged();
        if (then)
            then();
    };
    RunInBackground(this, work, take);
}

// ---- loading --------------------------------------------------------------------------------------

void TAlbums::LoadAlbum(const QString& name)
{
    if (name == QueueName || name == album.Name) {
        list.ShowPlayQueue(name == QueueName);
        list.ClearRandomHistory();
    } else if (BoxNames().contains(name)) {
        SaveAlbum();
        Show(Find(name), true);
    }
}

void TAlbums::ReloadAlbum()
{
    SaveAlbum();
    Show(Find(album.Name), true);
}

void TAlbums::ResetToDefaultAlbum()
{
    if (!album.IsDefault())
        SaveAlbum();
    Show(Find(TAlbum::DefaultName), false);
    savedRevision.reset();
    saving.start();
}

void TAlbums::Show(const TAlbum& next, bool readsFile)
{
    const TPlayList::TUpdate update(list);
    if (next.Name != album.Name || !readsFile)
        waiting.clear(); // else they wait on, for the same album
    std::vector<TPlayListEntry>& along = neighbours[album.Name];
    along.clear();
    for (int row = 0; row < list.AlbumEntries().Count(); row++) {
        if (const TPlayListEntry& entry = list.AlbumEntries().At(row); entry.CameAlong)
            along.push_back(entry);
    }
    album = next;
    showings++;
    sighting.reset();
    state = readsFile ? Reading : Read;
    settings.OpenIdentity().WriteString("LastAlbumName", album.Name);

    list.ShowPlayQueue(false);
    list.SetEntries(readsFile && !album.IsOfLibrary() ? store.ReadEntries(album.Name) : std::vector<TPlayListEntry>());
    list.AlbumPlayMode = TPlayList::TAlbumPlayMode(album.PlayMode);
    list.ClearRandomHistory();
    list.ResetSearchStart();
    savedRevision = list.AlbumEntries().Revision();
    savedFocus = -1;
    if (readsFile)
        ReadFile();
    if (AlbumsChanged)
        AlbumsChanged();
}

void TAlbums::ReadFile()
{
    if (album.File.isEmpty()) {
        state = Read;
        for (const auto& then : std::exchange(waiting, {}))
            then();
        return;
    }
    const auto read = std::make_shared<std::optional<TEntryList>>();
    sighting = std::make_shared<TFileSighting>(album.File);
    OnFile(
        album.File,
        [read, lists = ListSettings(), seen = sighting] {
            seen->Note();
            *read = ReadAlbumFile(seen->File, lists);
        },
        [this, read, showing = showings] {
            if (showing == showings)
                TakeRead(std::move(*read));
        });
}

// Another program has changed it. Who has changed the list here meanwhile has both with the next saving.
void TAlbums::ReadFileAgain()
{
    SaveAlbum();
    const auto read = std::make_shared<std::optional<TEntryList>>();
    const auto seen = std::make_shared<TFileSighting>(album.File);
    OnFile(
        album.File,
        [read, lists = ListSettings(), seen] {
            seen->Note();
            *read = ReadAlbumFile(seen->File, lists);
        },
        [this, read, seen, showing = showings, edits = list.AlbumEntries().Revision().Edits] {
            const bool isEdited = edits != list.AlbumEntries().Revision().Edits;
            if (!*read || showing != showings || isEdited || album.File != seen->File)
                return;
            sighting = seen;
            const TPlayList::TUpdate update(list);
            list.RenewAlbumEntries(std::move(**read));
            savedRevision = list.AlbumEntries().Revision(); // else two windows would answer each other for ever
        });
}

// What stands in the list already came from the settings, or was added meanwhile. It stays, behind the file's entries.
void TAlbums::TakeRead(std::optional<TEntryList> read)
{
    state = read ? Read : Unreadable;
    if (read) {
        RestorePasswords(*read);
        std::vector<TPlayListEntry> added = list.AlbumEntries().Copy();
        const int focused = RowThatWasFocused(added);
        savedFocus = read->Focused();
        savedRevision = read->Revision();
        const std::vector<int> places = read->Insert(-1, std::move(added), ListSettings().CheckPlayListDuplicate);
        if (focused >= 0) {
            read->Focus(places[size_t(focused)]);
            read->Select({ read->Focused() });
        }
        read->Insert(-1, neighbours[album.Name], true);
        list.SetAlbumEntries(std::move(*read));
        ReadTagsThatAreLeft();
    }
    for (const auto& then : std::exchange(waiting, {}))
        then();
}

// Another list was shown, or the program ended, before a slow disk had told them. If it doesn't answer at all now,
// those of songs that are added aren't held up by it.
void TAlbums::ReadTagsThatAreLeft()
{
    const QStringList names = SongsWithoutTags(list.AlbumEntries(), album.File, ListSettings());
    if (names.isEmpty() || !list.ReadTags)
        return;
    const auto look = [names] {
        QStringList there = names;
        there.removeIf([](const QString& name) { return !LookAt(name); });
        return there;
    };
    RunInBackground(this, look, [this](const QStringList& there) {
        for (const QString& name : there) {
            if (list.AlbumEntries().Find(name) >= 0) // else yet another list is shown
                list.ReadTags(name, false);
        }
    });
}

void TAlbums::WhenLoaded(std::function<void()> then)
{
    if (state == Reading)
        waiting.push_back(std::move(then));
    else
        then();
}

void TAlbums::LookInto(const QString& name, std::function<void(const std::vector<TPlayListEntry>&)> then)
{
    if (name == QueueName || (name == album.Name && state != Reading)) {
        then((name == QueueName ? list.PlayQueue() : list.AlbumEntries()).Copy());
        return;
    }
    const auto entries = std::make_shared<std::vector<TPlayListEntry>>(store.ReadEntries(name));
    const QString file = Find(name).File;
    const auto read = [entries, file, lists = ListSettings()] {
        if (const auto listed = file.isEmpty() ? std::nullopt : ReadAlbumFile(file, lists))
            std::ranges::move(std::exchange(*entries, listed->Copy()), std::back_inserter(*entries));
    };
    OnFile(file, read, [this, name, entries, then] {
        if (name == TAlbum::DefaultName) {
            for (TPlayListEntry& entry : *entries)
                entry.FileName = passwords.value(entry.FileName, entry.FileName);
        }
        then(*entries);
    });
}

// ---- playing --------------------------------------------------------------------------------------

void TAlbums::SelectAlbumAndPlay(const QString& name) { PlayFirstOf({ name }, {}); }

bool TAlbums::PlayNeighbour(int step, std::function<void(const QString& name)> starts)
{
    QStringList names = MenuNames();
    if (step < 0)
        std::reverse(names.begin(), names.end());
    std::rotate(names.begin(), names.begin() + (names.indexOf(album.Name) + 1), names.end());
    if (!names.isEmpty())
        PlayFirstOf(names, std::move(starts));
    return !names.isEmpty();
}

void TAlbums::PlayFirstOf(QStringList names, std::function<void(const QString& name)> starts)
{
    LoadAlbum(names.takeFirst());
    WhenLoaded([this, names, starts] {
        if (list.Count() == 0 && !names.isEmpty()) {
            PlayFirstOf(names, starts);
            return;
        }
        if (list.Count() > 0)
            list.PlayLoadedAlbum();
        if (starts)
            starts(album.Name);
    });
}

void TAlbums::SetPlayMode(int mode)
{
    album.PlayMode = mode;
    list.AlbumPlayMode = TPlayList::TAlbumPlayMode(mode);
    if (!album.IsOfLibrary())
        store.WritePlayMode(album);
}

// ---- saving ---------------------------------------------------------------------------------------

void TAlbums::SaveAlbum()
{
    saving.stop();
    const TEntryList& entries = list.AlbumEntries();
    const bool keepsFocus = state == Read && album.File.endsWith(u".vpl", Qt::CaseInsensitive);
    if (savedRevision == entries.Revision() && (!keepsFocus || savedFocus == list.RowToPlay()))
        return;
    if (album.IsDefault() && entries.Count() == 1 && IsOwnPipe(entries.At(0).FileName))
        return; // nobody could play it again, and the stored list may be another window's
    const bool isEdited = !savedRevision || savedRevision->Edits != entries.Revision().Edits;
    savedRevision = entries.Revision();
    savedFocus = list.RowToPlay();
    if (state == Read)
        Write(album, EntriesToSave(), {}, isEdited);
    else if (!album.IsOfLibrary())
        store.Write(album, EntriesToSave()); // beside the file, until that can be read
}

// Nobody has asked for the default album to be stored, so its passwords last only as long as the program runs.
std::vector<TPlayListEntry> TAlbums::EntriesToSave()
{
    std::vector<TPlayListEntry> entries = list.AlbumEntries().Copy();
    for (int row = 0, next = list.RowToPlay(); TPlayListEntry & entry : entries)
        entry.WasFocused = row++ == next;
    if (!album.IsDefault())
        return TEntryList::WithStations(entries);
    passwords.clear();
    for (TPlayListEntry& entry : entries) {
        entry.Listed = {}; // passwords may be there, too
        entry.OwnName.clear();
        if (entry.FileName.startsWith(u'/') || !entry.FileName.contains(u'@') || !entry.FileName.contains(u"://"))
            continue;
        const QString whole = std::exchange(entry.FileName, ReadableNames(entry.FileName));
        entry.Title = ReadableNames(entry.Title);
        if (whole != entry.FileName)
            passwords[entry.FileName] = whole;
    }
    return entries;
}

void TAlbums::RestorePasswords(TEntryList& entries) const
{
    if (!album.IsDefault())
        return;
    for (const auto& [stored, whole] : passwords.asKeyValueRange()) {
        for (const int row : entries.FindAll(stored))
            entries.SetFileName(row, whole);
    }
}

void TAlbums::Write(
    const TAlbum& target, std::vector<TPlayListEntry> entries, std::function<void()> written, bool isEdited)
{
    if (target.File.isEmpty()) {
        if (!target.IsOfLibrary())
            store.Write(target, entries);
        if (written)
            written();
        return;
    }
    if (!target.IsOfLibrary() && !store.Has(target.Name)) {
        store.Write(target);
        if (AlbumsChanged)
            AlbumsChanged();
    }
    const auto job = std::make_shared<TSaving>(TSaving { target, std::move(entries), std::move(written), isEdited });
    savings.push_back(job);
    if (!sighting || sighting->File != target.File)
        sighting = std::make_shared<TFileSighting>(target.File);
    if (!target.IsDefault()) // whichever window opened something last has the say there
        job->Sighting = sighting;
    const auto work = [job, folder = PlayListFolder()] {
        if (FolderOfFile(job->Album.File) != folder || MakeFolders(folder))
            job->Run();
        else
            job->Error = job->Album.File + ": " + qt_error_string(errno);
    };
    OnFile(target.File, work, [this, job] { Finish(job); });
    job->Done = turns[target.File].Done;
}

// Entries that no file has taken go into the settings, and the album has no file from then on.
void TAlbums::Finish(const std::shared_ptr<TSaving>& job)
{
    std::erase(savings, job);
    const auto isLater = [&](const auto& other) { return other->IsEdited && other->Album.Name == job->Album.Name; };
    TAlbum saved = store.Read(job->Album.Name);
    if (job->Album.IsOfLibrary() || !store.Has(saved.Name) || saved.File != job->Album.File)
        return; // it was deleted or changed meanwhile
    if (!job->IsWritten && std::ranges::any_of(savings, isLater))
        return;
    saved.File = job->IsWritten ? job->File : QString();
    const bool isShown = saved.Name == album.Name;
    if (!isShown || state == Read || !job->IsWritten)
        store.Write(saved, job->Entries);
    if (isShown)
        album.File = saved.File;
    if (isShown && state != Read && !job->IsWritten) // it is being read again, from a file that lacks the changes
        Show(saved, true);
    else if (job->IsWritten && job->IsStale && job->Sighting == sighting && list.Changed)
        ReadFileAgain();

    if (job->IsWritten && job->Written)
        job->Written();
    if (!job->IsWritten && !saved.IsDefault() && SaveFailed) // nobody has asked for that to be stored
        SaveFailed(job->Error);
}

// ---- making and changing --------------------------------------------------------------------------

void TAlbums::NewAlbum(const QString& name, const QString& file)
{
    SaveAlbum();
    store.Write({ name, file });
    if (!file.isEmpty()) { // an album without its file would be forgotten
        OnFile(file, [file = file, folder = PlayListFolder()]() mutable {
            if (FolderOfFile(file) == folder)
                MakeFolders(folder);
            if (!LookAt(file))
                WriteListFile(TListFormat::ByExtension, file, {}, -1);
        });
    }
    Show(store.Read(name), true);
}

void TAlbums::CopyAlbum(const QString& name, const QString& file, std::vector<TPlayListEntry> chosen)
{
    WhenLoaded([=, this] {
        SaveAlbum();
        const TPlayList::TUpdate update(list);
        std::vector<TPlayListEntry> entries = chosen.empty() ? list.AlbumEntries().Copy() : chosen;
        const TAlbum copy { name, file, album.PlayMode };
        store.Write(copy);
        Show(copy, false);
        list.SetEntries(std::move(entries));
        savedRevision.reset();
        SaveAlbum();
    });
}

void TAlbums::RenameAlbum(const QString& name, const QString& file)
{
    WhenLoaded([=, this] {
        const TAlbum old = album;
        album.Name = name;
        if (state == Read) // else its entries are in that file alone
            album.File = file;
        const bool moves = album.File != old.File;
        const std::vector<TPlayListEntry> stored = store.ReadEntries(old.Name);
        store.Delete(old.Name);
        neighbours.erase(old.Name);
        store.Write(album, stored);
        settings.OpenIdentity().WriteString("LastAlbumName", album.Name);
        for (const auto& job : savings) {
            if (job->Album.Name == old.Name)
                savedRevision.reset(); // nobody would hear that it has failed
        }
        if (moves)
            Write(album, EntriesToSave(), [this, old, file] { RemoveUnlessUsed(old.File, file); });
        else
            SaveAlbum();
        if (AlbumsChanged)
            AlbumsChanged();
    });
}

void TAlbums::DeleteAlbum()
{
    if (album.IsDefault() || album.IsOfLibrary())
        return;
    const QString name = album.Name;
    store.Delete(name);
    RemoveUnlessUsed(album.File);
    Show(Find(TAlbum::DefaultName), true);
    neighbours.erase(name);
}

// An archive or a CUE sheet is more than a list, and stays.
void TAlbums::RemoveUnlessUsed(const QString& file, const QString& successor)
{
    if (file.isEmpty() || !IsFileFree(file) || ListFileName(TListFormat::ByExtension, file) != file)
        return;
    OnFile(file, [file, successor, &settings = settings] {
        const auto old = LookAt(file), next = LookAt(successor);
        if (old && next && old->Device == next->Device && old->Identity == next->Identity)
            return;           // one file under two names, as through a link or on a disk that ignores case
        if (settings.Flush()) // the entries may have moved there
            RemoveFile(file);
    });
}
