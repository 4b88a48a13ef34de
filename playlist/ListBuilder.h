// What the readers of the list formats share: names as they are written become entries.
#pragma once

#include "playlist/EntryList.h"

#include <map>
#include <optional>

class TListBuilder {
public:
    explicit TListBuilder(const QString& listName);

    // A relative name starts at the list's folder. Empty: it is no name, or one that this list may not give.
    QString Resolve(const QString& written) const;
    TPlayListEntry* Add(const QString& written, const QString& title = {}); // null: nothing was added

    const QString Name; // of the list
    std::vector<TPlayListEntry> Entries;

private:
    QString OnItsDisk(const QString& written) const;

    struct TDisk {
        QString Folder;
        int Looks = 0;
    };
    QString folder;
    bool isFromWeb;
    mutable std::map<QChar, TDisk> disks; // by the letters that another system gave them
};

// The formats that take more than a few lines; text and lines as they stand in the list.
void ReadCueSheet(const std::vector<QStringView>& lines, TListBuilder& list);
void ReadAsx(QStringView text, TListBuilder& list);

std::vector<QStringView> LinesOf(QStringView text); // all but the blank ones
bool IsM3uTitle(QStringView line);
bool IsTakenOut(QStringView line);           // "#/songs/b.mp3": its title isn't that of the next one
qsizetype StartOfM3uTitle(QStringView line); // in "#EXTINF:213 logo="a,b",Title"; its end where it has none
