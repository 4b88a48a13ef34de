/*
 * Keeps the items in one vector and tells a listener about changes. Methods that report change the
 * vector first and then call SayChange, which stays silent while updateCount is above 0; the
 * EndUpdate that brings it back to 0 reports once for the whole batch. Assign, SetText and
 * AddTexts work inside such a bracket, so the listener meets the finished list. AddWithData,
 * PutData and SetCount report nothing, and their caller has to see to it.
 */
#include "core/texts/TextList.h"

#include "platform/text/FileName.h"

#include <QSet>

#include <algorithm>
#include <random>
#include <stdexcept>

namespace {

// Walks the list from the front, so among equal items the first one is found. -1 means none.
template <class Match> int FindItem(const std::vector<TTextList::TItem>& items, Match match)
{
    const auto found = std::find_if(items.begin(), items.end(), match);
    return found == items.end() ? -1 : int(found - items.begin());
}

} // namespace

QString TTextList::Get(int index) const { return Has(index) ? items[size_t(index)].Text : QString(); }

QString TTextList::GetValue(int index) const { return Has(index) ? items[size_t(index)].Value : QString(); }

int TTextList::GetData(int index) const { return Has(index) ? items[size_t(index)].Data : 0; }

QObject* TTextList::GetObject(int index) const { return Has(index) ? items[size_t(index)].Obj : nullptr; }

// Reports even when the index lies outside and nothing was written, so a listener can't take the
// call as proof of a change.
void TTextList::Put(int index, const QString& text)
{
    if (Has(index))
        items[size_t(index)].Text = text;
    SayChange();
}

void TTextList::PutValue(int index, const QString& value)
{
    if (Has(index))
        items[size_t(index)].Value = value;
    SayChange();
}

void TTextList::PutData(int index, int data)
{
    if (Has(index))
        items[size_t(index)].Data = data;
}

void TTextList::PutObject(int index, QObject* object)
{
    if (Has(index))
        items[size_t(index)].Obj = object;
    SayChange();
}

int TTextList::Add(const QString& text)
{
    const int index = AddWithData(text, 0);
    SayChange();
    return index;
}

int TTextList::AddWithData(const QString& text, int data)
{
    items.push_back({ text, {}, data, nullptr });
    return GetCount() - 1;
}

void TTextList::InsertWithData(int index, const QString& text, int data)
{
    // An index equal to the count is allowed and appends: with three items 0 to 3 are valid, and 4
    // throws. Unlike Put and Delete, a wrong index isn't passed over.
    if (index < 0 || index > GetCount())
        throw std::out_of_range("TTextList::InsertWithData: index " + std::to_string(index));
    items.insert(items.begin() + index, { text, {}, data, nullptr });
    SayChange();
}

void TTextList::Delete(int index)
{
    if (!Has(index))
        return;
    items.erase(items.begin() + index);
    SayChange();
}

void TTextList::Clear()
{
    items.clear();
    SayChange();
}

// A smaller count cuts items off the end, and a negative one empties the list.
void TTextList::SetCount(int count) { items.resize(size_t(std::max(count, 0))); }

void TTextList::Exchange(int first, int second)
{
    // at() throws for an index outside, and a negative one becomes a huge size_t and throws too.
    // Nothing has been swapped or reported by then.
    std::swap(items.at(size_t(first)), items.at(size_t(second)));
    SayChange();
}

void TTextList::Assign(const QStringList& texts)
{
    // Without the bracket Clear would report an empty list before the new texts are in.
    BeginUpdate();
    Clear();
    AddTexts(texts);
    EndUpdate();
}

void TTextList::Assign(const TTextList& source)
{
    // The texts are collected before the other Assign clears the list, so a list can be assigned
    // to itself. It then loses its values, numbers and objects.
    QStringList texts;
    for (const TItem& item : source.items)
        texts += item.Text;
    Assign(texts);
}

void TTextList::SetText(QStringView text)
{
    // Whatever follows the first zero character is dropped, as at the end of a C string.
    if (const qsizetype zero = text.indexOf(QChar(0)); zero >= 0)
        text = text.first(zero);
    QStringList texts;
    while (!text.isEmpty()) {
        // "a\rb\r" gives two items, since a return at the very end opens no further one. "a\r\rb"
        // gives three, the middle one empty.
        const qsizetype end = text.indexOf(u'\r');
        texts += text.first(end < 0 ? text.size() : end).toString();
        text = end < 0 ? QStringView() : text.sliced(end + 1);
    }
    Assign(texts);
}

void TTextList::AddTexts(const QStringList& texts, bool unique)
{
    QSet<QString> known;
    if (unique) {
        for (const TItem& item : items)
            known.insert(item.Text.toCaseFolded());
    }
    BeginUpdate();
    for (const QString& text : texts) {
        if (unique && known.contains(text.toCaseFolded()))
            continue;
        // Texts just added count as known too: with unique, "A" and "a" in one call leave only
        // "A".
        known.insert(text.toCaseFolded());
        AddWithData(text, 0);
    }
    EndUpdate();
}

int TTextList::IndexOf(QStringView text) const
{
    return FindItem(items, [&](const TItem& item) { return item.Text == text; });
}

int TTextList::IndexOfText(QStringView text) const
{
    return FindItem(items, [&](const TItem& item) { return text.compare(item.Text, Qt::CaseInsensitive) == 0; });
}

int TTextList::IndexOfValue(QStringView value) const
{
    return FindItem(items, [&](const TItem& item) { return item.Value == value; });
}

void TTextList::Sort(TSortMode mode)
{
    if (items.empty())
        return;
    if (mode == Shuffle) {
        std::shuffle(items.begin(), items.end(), std::mt19937(std::random_device()()));
        SayChange();
        return;
    }
    // The key is a view into the item, so comparing copies no text.
    const auto key = [mode](const TItem& item) -> QStringView {
        if (mode == ByValue || mode == ByValueDown)
            return item.Value;
        const QStringView text = item.Text;
        // Without a slash lastIndexOf gives -1, and the cut at 0 keeps the whole text. "/a/b.avi"
        // is sorted as "b.avi".
        return mode == ByFileName || mode == ByFileNameDown ? text.sliced(text.lastIndexOf(u'/') + 1) : text;
    };
    // Turning the comparison round, rather than the sorted list, keeps equal items in their order
    // when sorting downwards too.
    const int direction = mode == ByTextDown || mode == ByValueDown || mode == ByFileNameDown ? -1 : 1;
    CustomSort(
        [&](const TItem& first, const TItem& second) { return direction * CompareNatural(key(first), key(second)); });
}

void TTextList::CustomSort(const std::function<int(const TItem&, const TItem&)>& compare)
{
    // A negative answer puts the first item ahead. The comparison must be consistent, or the
    // result of the sort is undefined.
    std::stable_sort(items.begin(), items.end(),
        [&](const TItem& first, const TItem& second) { return compare(first, second) < 0; });
    SayChange();
}

void TTextList::BeginUpdate() { updateCount++; }

void TTextList::EndUpdate()
{
    // An EndUpdate without its BeginUpdate does nothing, so the count never falls below 0.
    if (updateCount > 0 && --updateCount == 0)
        SayChange();
}

void TTextList::SayChange()
{
    if (updateCount == 0 && OnChange)
        OnChange();
}
