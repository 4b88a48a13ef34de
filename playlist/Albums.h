// Albums are named, stored play lists. One of them stands in the playlist, and is saved a moment after every change.
// The settings know them all; the entries mostly live in a list file. Everything here runs on the interface thread and
// returns at once: workers read and write the files.
#pragma once

#include "playlist/AlbumStore.h"

#include <QObject>
#include <QTimer>

#include <functional>
#include <future>
#include <map>

class TFileSighting;
class TPlayList;
struct TPlayListSettings;

class TAlbums : public QObject {
public:
    // The album that was shown last comes a moment later, so that the main window needn't wait for it.
    TAlbums(TPlayList& list, TSettingsStore& settings);
    ~TAlbums() override; // saves, and waits a little for that

    static inline const QString QueueName = QStringLiteral("\x01");
    static QString Caption(const QString& name); // as a person reads it

    // The default album, the stored ones by their names, those of the media library ("*Name"). The album box has the
    // queue before them while it holds entries; menus leave out a default album that was never saved.
    QStringList BoxNames() const;
    QStringList MenuNames() const;
    QString AlbumName() const;                    // of what is shown, be it the queue
    const TAlbum& Album() const { return album; } // that stands in the playlist, or behind the queue

    void RefreshAlbumList(std::function<void()> then = {}); // finds new list files, forgets albums whose file is gone
    void LoadAlbum(const QString& name);                    // the one that stood there is saved
    void ReloadAlbum();
    void WhenLoaded(std::function<void()> then); // dropped when another album comes before
    void SaveAlbum();
    void ResetToDefaultAlbum(); // and empty it, for what was opened

    // What an album holds, without showing it. The answer may come at once.
    void LookInto(const QString& name, std::function<void(const std::vector<TPlayListEntry>&)> then);

    void SelectAlbumAndPlay(const QString& name);
    // The album before (-1) or behind (1) this one, round and round; empty ones are passed. False: there is none.
    bool PlayNeighbour(int step, std::function<void(const QString& name)> starts = {});
    void SetPlayMode(int mode);

    // Albums are made and changed. The names must be free; without a file the entries go into the settings.
    bool IsNameFree(const QString& name) const;
    bool IsFileFree(const QString& file) const;              // two albums in one file would overwrite each other
    void NewAlbum(const QString& name, const QString& file); // it takes what the file holds
    void CopyAlbum(const QString& name, const QString& file, std::vector<TPlayListEntry> chosen = {}); // else all
    void RenameAlbum(const QString& name, const QString& file);
    void DeleteAlbum();

    std::function<void()> EntriesChanged; // or the selection
    std::function<void()> AlbumsChanged;  // which there are, or which is shown
    std::function<void(const QString& error)> SaveFailed;

private:
    struct TSaving;
    struct TTurn {
        std::shared_future<void> Done;
        unsigned Number = 0;
    };

    void Start();
    void ListChanged();
    TAlbum Find(const QString& name) const;
    void Show(const TAlbum& next, bool readsFile);
    TPlayListSettings ListSettings() const;
    std::vector<TPlayListEntry> EntriesToSave();
    void RestorePasswords(TEntryList& entries) const;
    void ReadFile();
    void ReadFileAgain();
    void TakeRead(std::optional<TEntryList> read);
    void ReadTagsThatAreLeft();
    void PlayFirstOf(QStringList names, std::function<void(const QString& name)> starts);
    void Write(const TAlbum& target, std::vector<TPlayListEntry> entries, std::function<void()> written = {},
        bool isEdited = true);
    void Finish(const std::shared_ptr<TSaving>& saving);
    void RemoveUnlessUsed(const QString& file, const QString& successor = {});
    void OnFile(const QString& file, std::function<void()> work, std::function<void()> then = {});

    TPlayList& list;
    TSettingsStore& settings;
    TAlbumStore store;
    std::vector<TAlbum> library;

    TAlbum album;
    enum { Reading, Read, Unreadable } state = Reading; // only what was read is written back
    unsigned showings = 0;                              // tells which of them a worker's answer is for
    std::vector<std::function<void()>> waiting;         // for the reading to end
    std::optional<TEntryList::TRevision> savedRevision; // none: it must be saved
    int savedFocus = -1;
    bool hadQueue = false, showedQueue = false;
    QTimer starting, saving;
    std::shared_ptr<TFileSighting> sighting; // of the album's file
    QHash<QString, QString> passwords;       // the default album's addresses as they are stored, and whole
    std::map<QString, std::vector<TPlayListEntry>> neighbours; // that came along, but stand in no file of a person's

    std::map<QString, TTurn> turns; // the latest job of each file; jobs of one file run in their order
    unsigned jobs = 0;
    std::vector<std::shared_ptr<TSaving>> savings; // under way
};
