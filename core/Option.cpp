#include "core/Option.h"

TOptionRow::TOptionRow(TOptionGroup& group, const QString& name)
    : Name(name + group.suffix)
    , group(group)
{
    group.rows.push_back(this);
}

void TOptionRow::Save()
{
    std::lock_guard hold(group.keyLock);
    if (group.key)
        group.key->WriteValue(Name, Value());
}

TOptionGroup::TOptionGroup(const QString& suffix)
    : suffix(suffix)
{
}

void TOptionGroup::Load(const TSettingsKey& newKey)
{
    {
        std::lock_guard hold(keyLock);
        key = newKey;
    }
    for (TOptionRow* row : rows)
        row->Take(newKey.ReadOptionValue(row->Name, row->Standard()));
}
