#include "platform/graph/FilterTable.h"

#include <algorithm>

namespace {

bool Meets(const Guid& mine, const Guid& offered) { return mine == Guid {} || offered == Guid {} || mine == offered; }

bool TakesExactly(const RegisteredFilter& filter, const std::vector<TypePair>& offered)
{
    const auto types = filter.InputTypes();
    return std::any_of(types.begin(), types.end(), [&](const TypePair& type) {
        return type.major != Guid {} && type.subtype != Guid {}
        && std::find(offered.begin(), offered.end(), type) != offered.end();
    });
}

} // namespace

std::vector<TypePair> RegisteredFilter::InputTypes() const
{
    std::vector<TypePair> types;
    for (const auto& pin : pins) {
        if (!pin.isOutput)
            types.insert(types.end(), pin.types.begin(), pin.types.end());
    }
    return types;
}

bool RegisteredFilter::Takes(const std::vector<TypePair>& offered) const
{
    for (const auto& mine : InputTypes()) {
        for (const auto& theirs : offered) {
            if (Meets(mine.major, theirs.major) && Meets(mine.subtype, theirs.subtype))
                return true;
        }
    }
    return false;
}

FilterTable& FilterTable::Machine()
{
    static FilterTable table;
    return table;
}

void FilterTable::Register(RegisteredFilter filter)
{
    auto fresh = std::make_unique<const RegisteredFilter>(std::move(filter));
    std::lock_guard hold(lock);
    for (auto& row : rows) {
        if (row->classId == fresh->classId) {
            formerRows.push_back(std::exchange(row, std::move(fresh)));
            return;
        }
    }
    rows.push_back(std::move(fresh));
}

bool FilterTable::Unregister(const Guid& classId)
{
    std::lock_guard hold(lock);
    const auto found = std::ranges::find(rows, classId, [](const auto& row) { return row->classId; });
    if (found == rows.end())
        return false;
    formerRows.push_back(std::move(*found));
    rows.erase(found);
    return true;
}

void FilterTable::Alias(const Guid& name, const Guid& classId)
{
    std::lock_guard hold(lock);
    aliases.emplace_back(name, classId);
}

const RegisteredFilter* FilterTable::Find(const Guid& classId) const
{
    std::lock_guard hold(lock);
    Guid wanted = classId;
    for (const auto& [name, meant] : aliases) {
        if (name == classId)
            wanted = meant;
    }
    for (const auto& row : rows) {
        if (row->classId == wanted)
            return row.get();
    }
    return nullptr;
}

std::shared_ptr<Filter> FilterTable::Create(const Guid& classId) const
{
    const auto* filter = Find(classId);
    return filter && filter->create ? filter->create() : nullptr;
}

std::vector<const RegisteredFilter*> FilterTable::Matching(
    const std::vector<TypePair>& offered, uint32_t leastMerit) const
{
    std::lock_guard hold(lock);
    std::vector<const RegisteredFilter*> found;
    for (const auto& row : rows) {
        if (row->merit >= leastMerit && row->Takes(offered))
            found.push_back(row.get());
    }
    std::stable_sort(found.begin(), found.end(), [&](const auto* a, const auto* b) {
        return a->merit != b->merit ? a->merit > b->merit : TakesExactly(*a, offered) && !TakesExactly(*b, offered);
    });
    return found;
}

std::vector<const RegisteredFilter*> FilterTable::All() const
{
    std::lock_guard hold(lock);
    std::vector<const RegisteredFilter*> all;
    for (const auto& row : rows)
        all.push_back(row.get());
    return all;
}

std::vector<const RegisteredFilter*> FilterTable::InCategory(const Guid& category) const
{
    std::lock_guard hold(lock);
    std::vector<const RegisteredFilter*> found;
    for (const auto& row : rows) {
        if (row->category == category)
            found.push_back(row.get());
    }
    return found;
}

std::vector<Guid> FilterTable::Categories() const
{
    std::lock_guard hold(lock);
    std::vector<Guid> found;
    for (const auto& row : rows) {
        if (std::find(found.begin(), found.end(), row->category) == found.end())
            found.push_back(row->category);
    }
    return found;
}

std::vector<TypePair> PairsOf(const Pin& pin)
{
    std::vector<TypePair> pairs;
    for (const auto& type : pin.Types()) {
        const TypePair pair { type.major, type.subtype };
        if (std::find(pairs.begin(), pairs.end(), pair) == pairs.end())
            pairs.push_back(pair);
    }
    return pairs;
}
