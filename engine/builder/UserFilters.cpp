#include "engine/builder/UserFilters.h"

#include <QRegularExpression>

namespace {

Guid ReadGuid(const TSettingsKey& key, const QString& name)
{
    return GuidFromText(key.ReadString(name)).value_or(Guid {});
}

TFakeFilter ReadExtFilterEntry(const TSettingsKey& key)
{
    TFakeFilter filter;
    filter.Disabled = key.ReadBool("Disabled");
    filter.Type = key.ReadInteger("ftype");
    filter.Name = key.ReadString("name");
    filter.ClassID = ReadGuid(key, "clsid");
    filter.LoadType = key.ReadInteger("LoadType");
    filter.Merit = key.ReadInteger("Merit");
    filter.Extensions = key.ReadString("ext");
    const auto guidName = [](int number) { return "Guid" + QString::number(number); };
    for (int number = 0; key.ValueExists(guidName(number + 1)); number += 2)
        filter.MediaTypes.push_back({ ReadGuid(key, guidName(number)), ReadGuid(key, guidName(number + 1)) });
    return filter;
}

} // namespace

std::vector<TFakeFilter> ReadFakeFilters(const TSettingsKey& list)
{
    std::vector<TFakeFilter> filters;
    for (const QString& name : list.GetKeyNames()) {
        TFakeFilter filter = ReadExtFilterEntry(list.Open(name));
        if (!filter.Disabled)
            filters.push_back(std::move(filter));
    }
    return filters;
}

bool TFakeFilter::Reads(const QString& extension) const
{
    static const QRegularExpression separators("[ ,;]+");
    return Extensions.isEmpty() || Extensions.split(separators).contains(extension, Qt::CaseInsensitive);
}

std::unique_ptr<TBaseGraphFilter> TFakeFilter::Candidate(int64_t merit, std::vector<TypePair> types) const
{
    if (Type == Registered)
        return std::make_unique<TRegGraphFilter>(ClassID, merit);
    return std::make_unique<TDLLGraphFilter>(ClassID, merit, Name, std::move(types));
}

std::unique_ptr<TBaseGraphFilter> TFakeFilter::Candidate() const
{
    const int64_t merit = LoadType == Preferred ? MeritTop(20)
        : LoadType == Unlikely                  ? MeritUnlikely
                                                : MeritToInt64(uint32_t(Merit));
    return Candidate(merit, MediaTypes);
}
