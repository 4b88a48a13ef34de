#include "engine/builder/UserFilters.h"

#include <QRegularExpression>

namespace {

QString GuidName(int number) { return "Guid" + QString::number(number); }

Guid ReadGuid(const TSettingsKey& key, const QString& name)
{
    return GuidFromText(key.ReadString(name)).value_or(Guid {});
}

} // namespace

TFakeFilter ReadExtFilterEntry(const TSettingsKey& key)
{
    TFakeFilter filter;
    filter.Disabled = key.ReadBool("Disabled");
    filter.ftype = key.ReadInteger("ftype");
    filter.dispname = key.ReadString("dispname");
    filter.path = key.ReadString("path");
    filter.name = key.ReadString("name");
    filter.clsid = ReadGuid(key, "clsid");
    filter.LoadType = key.ReadInteger("LoadType");
    filter.Merit = key.ReadInteger("Merit");
    filter.ext = key.ReadString("ext");
    for (int number = 0; key.ValueExists(GuidName(number + 1)); number += 2)
        filter.MediaTypes.push_back({ ReadGuid(key, GuidName(number)), ReadGuid(key, GuidName(number + 1)) });
    return filter;
}

void WriteExtFilterEntry(const TSettingsKey& key, const TFakeFilter& filter)
{
    key.WriteBool("Disabled", filter.Disabled);
    key.WriteInteger("ftype", filter.ftype);
    key.WriteString("dispname", filter.dispname);
    key.WriteString("path", filter.path);
    key.WriteString("name", filter.name);
    key.WriteString("clsid", GuidText(filter.clsid));
    key.WriteInteger("LoadType", filter.LoadType);
    key.WriteInteger("Merit", filter.Merit);
    key.WriteString("ext", filter.ext);
    int number = 0;
    for (const TypePair& type : filter.MediaTypes) {
        key.WriteString(GuidName(number++), GuidText(type.major));
        key.WriteString(GuidName(number++), GuidText(type.subtype));
    }
    for (; key.ValueExists(GuidName(number)); number++)
        key.DeleteValue(GuidName(number));
}

TSettingsKey UserFilterList(TTntRegistry& settings) { return settings.OpenIdentity().Open("UseFilterList"); }

TSettingsKey ExtCodecList(TTntRegistry& settings) { return settings.OpenIdentity().Open("ExtCodecList"); }

std::vector<TFakeFilter> ReadAllFakeFilters(const TSettingsKey& list)
{
    std::vector<TFakeFilter> filters;
    for (const QString& name : list.GetKeyNames())
        filters.push_back(ReadExtFilterEntry(list.Open(name)));
    return filters;
}

std::vector<TFakeFilter> ReadFakeFilters(const TSettingsKey& list)
{
    std::vector<TFakeFilter> filters = ReadAllFakeFilters(list);
    std::erase_if(filters, [](const TFakeFilter& filter) { return filter.Disabled; });
    return filters;
}

void WriteFakeFilters(const TSettingsKey& list, const std::vector<TFakeFilter>& filters)
{
    for (const QString& name : list.GetKeyNames())
        list.DeleteKey(name);
    for (size_t i = 0; i < filters.size(); i++)
        WriteExtFilterEntry(list.Open("Filter" + QString::number(i)), filters[i]);
}

void SaveFilterToExtFilterList(const TSettingsKey& list, const TBaseGraphFilter& failing)
{
    std::vector<TFakeFilter> filters = ReadAllFakeFilters(list);
    const auto isSame = [&](const TFakeFilter& each) { return each.ClassID() == failing.ClassID; };
    for (TFakeFilter& each : filters) {
        if (isSame(each) && each.LoadType != TFakeFilter::Unlikely)
            each.Disabled = true;
    }
    TFakeFilter entry;
    entry.name = failing.Name;
    entry.clsid = failing.ClassID;
    entry.LoadType = TFakeFilter::Unlikely;
    filters.push_back(entry);
    WriteFakeFilters(list, filters);
}

std::unique_ptr<TBaseGraphFilter> CreateExtFilterCandidate(
    const std::vector<TFakeFilter>& codecs, int skip, uint32_t categories, std::vector<TypePair> types, int64_t merit)
{
    for (const TFakeFilter& codec : codecs) {
        if ((uint32_t(codec.Merit) & categories) && skip-- == 0)
            return codec.Candidate(merit, std::move(types));
    }
    return nullptr;
}

QString DisplayNameOf(const RegisteredFilter& filter)
{
    return GuidText(filter.category) + '\\' + GuidText(filter.classId);
}

Guid TFakeFilter::ClassID() const
{
    return ftype == Registered ? GuidFromText(QStringView(dispname).mid(dispname.indexOf('\\') + 1)).value_or(clsid)
                               : clsid;
}

bool TFakeFilter::Reads(const QString& extension) const
{
    static const QRegularExpression separators("[ ,;]+");
    return ext.isEmpty() || ext.split(separators, Qt::SkipEmptyParts).contains(extension, Qt::CaseInsensitive);
}

std::unique_ptr<TBaseGraphFilter> TFakeFilter::Candidate(int64_t merit, std::vector<TypePair> types) const
{
    if (ftype == Registered)
        return std::make_unique<TRegGraphFilter>(ClassID(), merit);
    return std::make_unique<TDLLGraphFilter>(
        clsid, merit, ftype == InModule ? path : QString(), name, std::move(types));
}

std::unique_ptr<TBaseGraphFilter> TFakeFilter::Candidate() const
{
    const int64_t merit = LoadType == Preferred ? MeritTop(20)
        : LoadType == Unlikely                  ? MeritUnlikely
                                                : MeritToInt64(uint32_t(Merit));
    return Candidate(merit, MediaTypes);
}
