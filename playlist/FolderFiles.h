// What names stand for: a folder its media files, a list its entries. These read the file system and may block for as
// long as it does, so whoever has a window to serve runs them on a worker.
#pragma once

#include "playlist/PlayListSettings.h"

#include <QHash>

#include <map>
#include <optional>
#include <stop_token>

// The extension decides. Shortcuts of another system count where one is chosen, not where a folder is listed.
bool IsPlaylistFile(const QString& fileName, bool acceptShortcut, const TPlayListSettings& settings);

// By the ending, as in "*.AVI;*.MKV". Texts of other programs that have the same one are none, nor is the table of a
// disc from a video recorder.
bool IsMediaFile(const QString& name, const QString& mask);

// The folder's own media files in the order of names, then those of its folders. Hidden ones stay out. Where there is
// no media at all, photos take its place.
std::vector<TPlayListEntry> FolderFiles(const QString& folder, const TPlayListSettings& settings);
std::vector<TPlayListEntry> FolderTree(
    const QString& folder, const TPlayListSettings& settings, std::stop_token stop = {});

// What a folder or a list stands for; nothing for the name of an item.
std::optional<std::vector<TPlayListEntry>> EntriesOfName(
    const QString& name, const TPlayListSettings& settings, std::stop_token stop = {});

// An album's sheet stands for the files that it names: those aren't added by themselves.
void LeaveOutFilesOf(const std::vector<TPlayListEntry>& sheets, std::vector<TPlayListEntry>& entries);

// Some kinds are films to the player, but not to who took them.
bool IsPhoto(const QString& fileName);

QString FileOfEntry(const QString& name); // without the range that it may name

// Where an entry is no file itself: the archive, or the image of a disc, that has it.
QString FileThatHolds(const QString& entry);

// Says which entries play no more, since their file was deleted. Many may be missing in one folder, and many folders in
// the one above; each is read only once for them.
class TMissingFiles {
public:
    bool Has(const QString& entry); // never an address, a device or what lies on a disk that is away

private:
    QString FindIgnoringCase(const QString& name); // empty: it is gone

    std::map<QString, QHash<QString, QString>> folders; // what they hold, by folded names
};

// The media file behind or before this one in its folder; empty at the ends.
QString FolderNeighbour(const QString& fileName, bool backward, const TPlayListSettings& settings);
