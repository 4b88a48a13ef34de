// Entries in their order. They are found by name through an index, and each carries whether it is selected, so a
// selection outlives sorting, inserting and removing.
#pragma once

#include "core/texts/TextList.h"

#include <QHash>
#include <QString>

#include <algorithm>
#include <memory>
#include <vector>

// What an entry was read from. It is written so again, as long as nobody has changed it.
struct TListedAs {
    struct TList {
        QString Text, Folder;
    };
    std::shared_ptr<const TList> List = {};     // none: a name like any other
    QStringView Lines = {};                     // of it: the name, in an M3U list among what else is said of the entry
    bool IsWhole = false;                       // the name leads to the file from any folder
    bool IsRenamed = false, IsRetitled = false; // since then
};

struct TPlayListEntry {
    QString FileName;   // exactly as added: a path, an address, or "<30,95>" (seconds) and one of them
    QString Title = {}; // empty: the name shows
    bool Played = false;
    int LengthMs = 0;        // 0: not read yet
    bool WasFocused = false; // when the list that it comes from was saved
    bool CameAlong = false;  // from the folder, as the neighbour of an opened file
    bool HadTurn = false;    // in random order: heard, if only in part, since the marks were cleared
    TListedAs Listed = {};
    QString OwnName = {}; // by which lists go on naming it, where FileName was only found behind that
    std::shared_ptr<const struct TStation> Station = {}; // whose server it is

    const QString& StoredName() const { return OwnName.isEmpty() ? FileName : OwnName; }
    const QString& FoundBehind() const;
    QString ShownTitle() const;
    bool HasOwnTitle() const; // from a list, a person or tags; not only its file's name
};

// An address behind which there are several. Lists go on naming it.
struct TStation {
    TPlayListEntry Listed;
    mutable size_t Servers = 0; // grows where one of them leads to others
};

int RowThatWasFocused(const std::vector<TPlayListEntry>& entries); // -1: none

class TEntryList {
public:
    int Count() const { return int(rows.size()); }
    const TPlayListEntry& At(int index) const; // outside the list: an empty one

    // Names of files are compared as they are. Of an address the scheme and the host ignore case, and the two ways to
    // write an NSV stream are one.
    int Find(const QString& fileName, int from = 0) const; // from there to the end, then from the top; -1: absent
    int FindLast(const QString& fileName) const;
    std::vector<int> FindAll(const QString& fileName) const; // ascending

    // Inserts them all before `position` (at the end when negative) and says where each stands now. With `unique` an
    // entry that is listed already isn't added: the listed one takes its mark, and its length when it has one.
    std::vector<int> Insert(int position, std::vector<TPlayListEntry> added, bool unique);

    void SetFileName(int index, const QString& fileName);
    void LeadOn(int index, const TPlayListEntry& found); // behind it: see OwnName. Its own title stays
    void SetTitle(int index, const QString& title);      // as a person wants it
    void LearnTitle(int index, const QString& title);    // from what plays
    void SetPlayed(int index, bool played);              // and whether it had its turn
    void SetHadTurn(int index);
    void KeepSongsOf(std::shared_ptr<const TStation> station); // it was none, but a list of songs
    void SetLength(int index, int ms);

    void Remove(const std::vector<int>& indexes);
    void Clear();
    void Move(int from, int to); // `to` counts without the moved one
    void Sort(TTextList::TSortMode mode);

    std::vector<int> Selected() const; // ascending
    bool IsSelected(int index) const;
    void Select(const std::vector<int>& indexes); // these and no others
    int Focused() const;                          // the row that commands for one entry mean; -1: none
    void Focus(int index);
    bool MoveSelection(int delta); // false: one of them would leave the list, and none has moved

    std::vector<TPlayListEntry> Copy(bool onlySelected = false) const;
    static std::vector<TPlayListEntry> WithStations(const std::vector<TPlayListEntry>& entries); // not servers
    // Of the same entries: what playing has told, and the selection. Says which rows of `before` are gone.
    std::vector<int> TakeOver(const TEntryList& before);

    // Goes up when entries change; not with the selection.
    struct TRevision {
        unsigned Edits = 0;
        unsigned Learned = 0; // what only playing has told
        bool operator==(const TRevision&) const = default;
    };
    TRevision Revision() const { return revision; }
    void WasOnlyLearned(TRevision before) { revision = { before.Edits, revision.Learned + 1 }; } // all that came since

private:
    struct TRow {
        TPlayListEntry Entry;
        bool Selected = false;
        int Position = 0; // right for the first `settled` rows
    };
    using TRows = std::vector<std::unique_ptr<TRow>>;

    bool Has(int index) const { return index >= 0 && index < Count(); }
    void Unsettle(int from) { settled = std::min(settled, from); }
    void Settle() const;
    template <class Value> bool Set(int index, Value TPlayListEntry::*field, const Value& value);
    std::vector<int> PositionsOf(const std::vector<TRow*>& some) const;

    TRows rows;
    QMultiHash<QString, TRow*> byName;
    TRow* focused = nullptr;
    mutable int settled = 0;
    TRevision revision;
};
