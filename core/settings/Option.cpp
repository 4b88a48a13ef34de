#include "core/settings/Option.h"

#include "platform/threads/Post.h"

TOptionRow::TOptionRow(TOptionGroup& group, const QString& name)
    : Name(name + group.suffix)
    , group(group)
{
    group.rows.push_back(this);
}

void TOptionRow::Save()
{
    isHeld = false;
    std::lock_guard hold(group.lock);
    if (group.key)
        group.key->WriteValue(Name, Value());
}

void TOptionRow::TellChange()
{
    group.revision++;
    std::unique_lock hold(group.lock);
    const auto listeners = group.listeners;
    hold.unlock();
    for (const auto& [object, tell] : listeners) {
        if (object && object->thread() == QThread::currentThread())
            tell(*this);
        else if (object)
            Post(object, [this, tell] { tell(*this); });
    }
}

TOptionGroup::TOptionGroup(const QString& suffix)
    : suffix(suffix)
{
}

void TOptionGroup::Load(const TSettingsKey& newKey)
{
    {
        std::lock_guard hold(lock);
        key = newKey;
    }
    for (TOptionRow* row : rows) {
        if (!row->IsHeld())
            row->Take(newKey.ReadOptionValue(row->Name, row->Standard()));
    }
}

void TOptionGroup::OnChange(QObject* listener, std::function<void(const TOptionRow&)> tell)
{
    std::lock_guard hold(lock);
    std::erase_if(listeners, [](const TListener& each) { return !each.Object; });
    listeners.push_back({ listener, std::move(tell) });
}

// ---- the list of groups ---------------------------------------------------------------------------

TOptionGroup& TOptionGroups::Get(
    std::type_index type, const QString& suffix, THome home, const std::function<std::unique_ptr<TOptionGroup>()>& make)
{
    std::lock_guard hold(lock);
    for (const TEntry& entry : entries) {
        if (entry.Type == type && entry.Suffix == suffix)
            return *entry.Group;
    }
    TOptionGroup& group = *entries.emplace_back(TEntry { type, suffix, home, make() }).Group;
    group.Load((store.*home)());
    return group;
}

std::vector<TOptionGroup*> TOptionGroups::All()
{
    std::lock_guard hold(lock);
    std::vector<TOptionGroup*> all;
    for (const TEntry& entry : entries)
        all.push_back(entry.Group.get());
    return all;
}

TOptionRow* TOptionGroups::Find(QStringView name)
{
    for (const TOptionGroup* group : All()) {
        for (TOptionRow* row : group->Rows()) {
            if (name.compare(row->Name, Qt::CaseInsensitive) == 0)
                return row;
        }
    }
    return nullptr;
}

void TOptionGroups::Reload()
{
    std::vector<std::pair<TOptionGroup*, THome>> groups; // their listeners are called without the lock
    {
        std::lock_guard hold(lock);
        for (const TEntry& entry : entries)
            groups.emplace_back(entry.Group.get(), entry.Home);
    }
    for (const auto& [group, home] : groups)
        group->Load((store.*home)());
}
