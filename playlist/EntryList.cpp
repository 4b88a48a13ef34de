#include "playlist/EntryList.h"

#include "core/AppPaths.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"

#include <climits>
#include <random>

namespace {

// Equal for two names of one item.
QString KeyOf(const QString& fileName)
{
    const qsizetype scheme = fileName.startsWith(u'/') ? -1 : fileName.indexOf(u"://");
    if (scheme < 0)
        return fileName;

    QString key = fileName;
    const QStringView stream = u"stream.nsv";
    if (key.endsWith(stream, Qt::CaseInsensitive)) {
        qsizetype start = key.size() - stream.size();
        while (key[start - 1] == u';' || key[start - 1] == u'/')
            start--;
        if (QStringView(key).sliced(start).contains(u';'))
            return key.first(start).toLower() + QStringLiteral("/;stream.nsv");
    }
    const qsizetype path = key.indexOf(u'/', scheme + 3);
    const qsizetype host = path < 0 ? key.size() : path;
    return key.first(host).toLower() + key.sliced(host);
}

size_t CommonStart(const std::u16string& first, const std::u16string& second, size_t atMost)
{
    const size_t end = std::min({ first.size(), second.size(), atMost });
    return size_t(std::mismatch(first.begin(), first.begin() + ptrdiff_t(end), second.begin()).first - first.begin());
}

// Songs of an album, "<240,481.52>/cd/a.flac", go by its file and then by their start; files of one name by their
// folders.
QString SortText(const TPlayListEntry& entry, TTextList::TSortMode mode)
{
    if (mode == TTextList::ByValue || mode == TTextList::ByValueDown)
        return entry.ShownTitle();
    const QString& name = entry.FileName;
    const qsizetype range = name.startsWith(u'<') ? name.indexOf(u'>') + 1 : 0;
    const QString place = name.sliced(range) + name.first(range);
    const bool isByName = mode == TTextList::ByFileName || mode == TTextList::ByFileNameDown;
    return isByName ? QString(name.sliced(name.lastIndexOf(u'/') + 1) + u'\n' + place) : place;
}

} // namespace

QString TPlayListEntry::ShownTitle() const { return Title.isEmpty() ? DisplayNameOfPath(FileName) : Title; }

bool TPlayListEntry::HasOwnTitle() const { return ShownTitle() != DisplayNameOfPath(FileName); }

const QString& TPlayListEntry::FoundBehind() const { return Station ? Station->Listed.StoredName() : OwnName; }

int RowThatWasFocused(const std::vector<TPlayListEntry>& entries)
{
    const auto found = std::ranges::find(entries, true, &TPlayListEntry::WasFocused);
    return found == entries.end() ? -1 : int(found - entries.begin());
}

const TPlayListEntry& TEntryList::At(int index) const
{
    static const TPlayListEntry none;
    return Has(index) ? rows[size_t(index)]->Entry : none;
}

// Inserting and removing leave the positions behind them to the next question for one.
void TEntryList::Settle() const
{
    for (; settled < Count(); settled++)
        rows[size_t(settled)]->Position = settled;
}

std::vector<int> TEntryList::PositionsOf(const std::vector<TRow*>& some) const
{
    Settle();
    std::vector<int> positions;
    positions.reserve(some.size());
    for (const TRow* row : some)
        positions.push_back(row->Position);
    return positions;
}

std::vector<int> TEntryList::FindAll(const QString& fileName) const
{
    const auto [first, last] = byName.equal_range(KeyOf(fileName));
    const std::vector<TRow*> found(first, last);
    std::vector<int> positions = PositionsOf(found);
    std::sort(positions.begin(), positions.end());
    return positions;
}

int TEntryList::Find(const QString& fileName, int from) const
{
    const std::vector<int> positions = FindAll(fileName);
    if (positions.empty())
        return -1;
    const auto next = std::lower_bound(positions.begin(), positions.end(), from);
    return next == positions.end() ? positions.front() : *next;
}

int TEntryList::FindLast(const QString& fileName) const
{
    const std::vector<int> positions = FindAll(fileName);
    return positions.empty() ? -1 : positions.back();
}

std::vector<int> TEntryList::Insert(int position, std::vector<TPlayListEntry> added, bool unique)
{
    const int start = position < 0 ? Count() : std::min(position, Count());
    const auto stands = [](const TRow* first, const TRow* second) { return first->Position < second->Position; };
    TRows fresh;
    std::vector<TRow*> where;
    where.reserve(added.size());
    byName.reserve(byName.size() + qsizetype(added.size()));
    const bool isEdit = !std::ranges::all_of(added, &TPlayListEntry::CameAlong);
    QHash<QString, TRow*> firstOf; // an index with room for many and few in it is slow to search
    const auto find = [&](const QString& key) -> TRow* {
        if (TRow* known = firstOf.value(key))
            return known;
        const auto [first, last] = byName.equal_range(key);
        TRow* found = first == last ? nullptr : *std::min_element(first, last, stands);
        if (found)
            firstOf.insert(key, found);
        return found;
    };
    Settle();
    for (TPlayListEntry& entry : added) {
        entry.Title = Shortened(entry.Title);
        if (entry.Title.contains(u'@') && IsWebAddress(entry.Title))
            entry.Title = ReadableNames(entry.Title); // without its password
        // Lists of others, and of earlier days, repeat the address as it is written.
        if (entry.Title.contains(u'%') && IsWebAddress(entry.Title) && entry.Title == ReadableNames(entry.FileName))
            entry.Title = DisplayNameOfPath(entry.FileName);
        const QString key = KeyOf(entry.FileName);
        if (TRow* listed = unique ? find(key) : nullptr) {
            listed->Entry.Played = listed->Entry.HadTurn = entry.Played;
            listed->Entry.CameAlong &= entry.CameAlong;
            if (entry.LengthMs > 0)
                listed->Entry.LengthMs = entry.LengthMs;
            where.push_back(listed);
        } else {
            fresh.push_back(std::make_unique<TRow>(TRow { std::move(entry), false, INT_MAX }));
            where.push_back(byName.insert(key, fresh.back().get()).value());
        }
    }
    rows.insert(rows.begin() + start, std::make_move_iterator(fresh.begin()), std::make_move_iterator(fresh.end()));
    Unsettle(start);
    if (!where.empty())
        isEdit ? revision.Edits++ : revision.Learned++;
    return PositionsOf(where);
}

void TEntryList::SetFileName(int index, const QString& fileName)
{
    if (!Has(index))
        return;
    TRow* row = rows[size_t(index)].get();
    byName.remove(KeyOf(row->Entry.FileName), row);
    revision.Edits += Set(index, &TPlayListEntry::FileName, fileName);
    row->Entry.Listed.IsRenamed = true;
    row->Entry.OwnName.clear();
    row->Entry.Station.reset();
    byName.insert(KeyOf(fileName), row);
}

void TEntryList::LeadOn(int index, const TPlayListEntry& found)
{
    if (!Has(index))
        return;
    TRow* row = rows[size_t(index)].get();
    TPlayListEntry& entry = row->Entry;
    byName.remove(KeyOf(entry.FileName), row);
    if (!entry.HasOwnTitle())
        entry.Title = Shortened(found.Title);
    if (found.LengthMs > 0)
        entry.LengthMs = found.LengthMs;
    if (entry.OwnName.isEmpty())
        entry.OwnName = entry.FileName;
    entry.FileName = found.FileName;
    byName.insert(KeyOf(entry.FileName), row);
    revision.Learned++;
}

template <class Value> bool TEntryList::Set(int index, Value TPlayListEntry::*field, const Value& value)
{
    return Has(index) && std::exchange(rows[size_t(index)]->Entry.*field, value) != value;
}

void TEntryList::SetTitle(int index, const QString& title)
{
    if (!Has(index))
        return;
    const bool wasLearned = !std::exchange(rows[size_t(index)]->Entry.Listed.IsRetitled, true); // perhaps
    rows[size_t(index)]->Entry.Station.reset();
    revision.Edits += Set(index, &TPlayListEntry::Title, Shortened(title)) || wasLearned;
}

void TEntryList::LearnTitle(int index, const QString& title)
{
    revision.Learned += Set(index, &TPlayListEntry::Title, Shortened(title));
}

void TEntryList::SetPlayed(int index, bool played)
{
    revision.Learned += Set(index, &TPlayListEntry::Played, played);
    if (Has(index))
        rows[size_t(index)]->Entry.HadTurn = played;
}

void TEntryList::SetHadTurn(int index)
{
    if (Has(index))
        rows[size_t(index)]->Entry.HadTurn = true;
}

void TEntryList::KeepSongsOf(const std::shared_ptr<const TStation> station) // a copy: it is one of theirs
{
    for (const auto& row : rows) {
        if (row->Entry.Station == station)
            row->Entry.Station.reset();
    }
    revision.Edits++;
}

void TEntryList::SetLength(int index, int ms) { revision.Learned += Set(index, &TPlayListEntry::LengthMs, ms); }

void TEntryList::Remove(const std::vector<int>& indexes)
{
    int lowest = Count();
    for (const int index : indexes) {
        if (!Has(index) || !rows[size_t(index)])
            continue;
        TRow* row = rows[size_t(index)].get();
        byName.remove(KeyOf(row->Entry.FileName), row);
        if (focused == row)
            focused = nullptr;
        rows[size_t(index)].reset();
        lowest = std::min(lowest, index);
    }
    revision.Edits += std::erase(rows, nullptr) > 0;
    Unsettle(lowest);
}

void TEntryList::Clear()
{
    revision.Edits += !rows.empty();
    byName.clear();
    rows.clear();
    focused = nullptr;
    settled = 0;
}

void TEntryList::Move(int from, int to)
{
    if (!Has(from) || !Has(to))
        return;
    const auto first = rows.begin() + from, target = rows.begin() + to;
    if (from < to)
        std::rotate(first, first + 1, target + 1);
    else
        std::rotate(target, first, first + 1);
    Unsettle(std::min(from, to));
    revision.Edits++;
}

void TEntryList::Sort(TTextList::TSortMode mode)
{
    if (mode == TTextList::Shuffle) {
        std::shuffle(rows.begin(), rows.end(), std::mt19937(std::random_device()()));
    } else {
        std::vector<std::pair<std::u16string, std::unique_ptr<TRow>>> keyed;
        keyed.reserve(rows.size());
        size_t common = SIZE_MAX; // mostly a folder that all of them are in
        for (auto& row : rows) {
            keyed.emplace_back(NaturalKey(SortText(row->Entry, mode)), std::move(row));
            common = CommonStart(keyed.front().first, keyed.back().first, common);
        }
        const auto compare = [&](const auto& first, const auto& second) {
            return std::u16string_view(first.first).substr(common) < std::u16string_view(second.first).substr(common);
        };
        const bool down =
            mode == TTextList::ByTextDown || mode == TTextList::ByValueDown || mode == TTextList::ByFileNameDown;
        std::stable_sort(keyed.begin(), keyed.end(), [&](const auto& first, const auto& second) {
            return down ? compare(second, first) : compare(first, second);
        });
        std::transform(keyed.begin(), keyed.end(), rows.begin(), [](auto& row) { return std::move(row.second); });
    }
    revision.Edits++;
    settled = 0;
    Settle();
}

std::vector<int> TEntryList::Selected() const
{
    std::vector<int> selected;
    for (int i = 0; i < Count(); i++) {
        if (rows[size_t(i)]->Selected)
            selected.push_back(i);
    }
    return selected;
}

bool TEntryList::IsSelected(int index) const { return Has(index) && rows[size_t(index)]->Selected; }

void TEntryList::Select(const std::vector<int>& indexes)
{
    for (const auto& row : rows)
        row->Selected = false;
    for (const int index : indexes) {
        if (Has(index))
            rows[size_t(index)]->Selected = true;
    }
}

int TEntryList::Focused() const { return focused ? PositionsOf({ focused }).front() : -1; }

void TEntryList::Focus(int index) { focused = Has(index) ? rows[size_t(index)].get() : nullptr; }

bool TEntryList::MoveSelection(int delta)
{
    std::vector<int> selected = Selected();
    if (selected.empty() || !Has(selected.front() + delta) || !Has(selected.back() + delta))
        return false;
    if (delta > 0)
        std::ranges::reverse(selected);
    for (const int index : selected)
        Move(index, index + delta);
    return true;
}

std::vector<TPlayListEntry> TEntryList::Copy(bool onlySelected) const
{
    std::vector<TPlayListEntry> copy;
    copy.reserve(onlySelected ? 0 : rows.size());
    for (const auto& row : rows) {
        if (onlySelected && !row->Selected)
            continue;
        copy.push_back(row->Entry);
        copy.back().WasFocused = row.get() == focused;
    }
    return copy;
}

// Who has changed something about the servers wants them as they are now.
std::vector<TPlayListEntry> TEntryList::WithStations(const std::vector<TPlayListEntry>& entries)
{
    std::vector<TPlayListEntry> listed;
    listed.reserve(entries.size());
    for (auto first = entries.begin(), last = first; first != entries.end(); first = last) {
        const auto station = first->Station;
        last = std::find_if(first, entries.end(), [&](const TPlayListEntry& each) { return each.Station != station; });
        if (!station || size_t(last - first) != station->Servers) {
            listed.insert(listed.end(), first, last);
            continue;
        }
        listed.push_back(station->Listed);
        listed.back().Played = std::any_of(first, last, [](const TPlayListEntry& each) { return each.Played; });
        listed.back().WasFocused = std::any_of(first, last, [](const TPlayListEntry& each) { return each.WasFocused; });
    }
    return listed;
}

std::vector<int> TEntryList::TakeOver(const TEntryList& before)
{
    QMultiHash<QString, int> places; // of twins the upper one is found first
    for (int row = Count() - 1; row >= 0; row--)
        places.insert(KeyOf(At(row).StoredName()), row);
    std::vector<int> selected, gone;
    Focus(-1);
    for (int i = 0; i < before.Count(); i++) {
        const TPlayListEntry& known = before.At(i);
        auto place = places.find(KeyOf(known.StoredName()));
        if (place == places.end() && known.CameAlong) // it was never stored
            place = places.insert(KeyOf(known.StoredName()), Insert(-1, { known }, false).front());
        if (place == places.end()) {
            gone.push_back(i);
            continue;
        }
        const int row = *place;
        places.erase(place);
        SetPlayed(row, known.Played);
        rows[size_t(row)]->Entry.HadTurn = known.HadTurn;
        if (known.LengthMs > 0)
            SetLength(row, known.LengthMs);
        if (!At(row).HasOwnTitle())
            LearnTitle(row, known.Title);
        if (before.IsSelected(i))
            selected.push_back(row);
        if (before.rows[size_t(i)].get() == before.focused)
            Focus(row);
    }
    Select(selected);
    return gone;
}
