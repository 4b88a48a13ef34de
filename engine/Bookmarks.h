// Places that a person has marked, in any file. They live in "BookMark.ini". A change is on the disk at once, merged
// with other windows' changes.
#pragma once

#include "engine/Player.h"

#include <memory>

class TBookmarkFile;

struct TBookmark {
    QString File;
    QString Key; // "00:02:30"; on a DVD "Title 2, 00:02:30"
    Time Position = 0;
    QString Label = {};
    int Title = 0; // of a DVD; 0: it was marked when none was written down, and counts in any
};

class TBookmarks : TPlayerListener {
public:
    explicit TBookmarks(TPlayer& player);
    ~TBookmarks() override;

    QString CurrentFile() const; // under which name the open item is marked; empty: nothing is open
    QStringList Files();
    std::vector<TBookmark> MarksOf(const QString& file); // in the order of their places
    bool IsPassed(const TBookmark& mark) const;          // by the open item, whose it is

    void AddBookmark(); // where the open item is now
    void SetLabel(const TBookmark& mark, const QString& label);
    void GoToBookmark(const TBookmark& mark);

    void Remove(const TBookmark& mark);
    void DeleteFileBookmarks(const QString& file);
    void FileWasRenamed(const QString& from, const QString& to); // on the disk
    void RemoveAll();
    void RemoveMissing(std::function<void()> then); // those of local files that are gone; a worker looks

    std::function<void(const QString& addedKey)> Changed; // for the editor
    std::function<void(const QString& file)> Added;       // for plug-ins

private:
    using TChange = std::function<void(TBookmarkFile&)>;
    struct TUnwritten;

    void StatesChanged() override;
    void ItemOpened() override;
    void ItemCloses() override;
    void BecameIdle(bool) override;
    void Heartbeat(bool isSlow) override; // follows the title of a DVD
    void ShowMarks();
    static std::pair<int, Time> PlaceOf(const TBookmark& mark, int playing);
    TBookmarkFile& BookmarkFile();
    void Change(const TChange& change, const QString& addedKey = {});
    void WriteChanges(std::function<void()> failed);

    TPlayer& player;
    std::unique_ptr<TBookmarkFile> file; // read when it is first needed
    std::shared_ptr<TUnwritten> unwritten;
    QString shownFile; // whose marks stand in `TNowPlaying`
    int shownTitle = 0;
    TBookmark wanted; // in the item that opens
};
