#include "skin/CommandTable.h"

#include "core/CommandNames.h"

void TCommandTable::Add(QStringView name, TRow row) { rows[CommandNumberByName(name)] = std::move(row); }

void TCommandTable::Run(int command) const
{
    if (Query(command).IsAvailable)
        rows.at(command).Run();
}

TCommandState TCommandTable::Query(int command) const
{
    const auto found = rows.find(command);
    if (found == rows.end())
        return { false, {} };
    const TRow& row = found->second;
    return { !row.IsAvailable || row.IsAvailable(), row.IsOn ? std::optional(row.IsOn()) : std::nullopt };
}
