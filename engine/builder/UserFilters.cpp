/*
 * Keeps lists of filter entries in the settings and turns an entry into a candidate for the graph.
 * An entry is a subkey of its list, and one pair of functions reads and writes its fields for
 * whichever list it stands in. A list is changed as a whole: read into memory, altered there and
 * written over the old one. An entry becomes a filter through Candidate(), where ftype decides how
 * it is found and LoadType how it ranks.
 */
#include "engine/builder/UserFilters.h"

#include <QRegularExpression>

namespace {

QString GuidName(int number) { return "Guid" + QString::number(number); }

// Text that can't be read as a Guid gives the zero Guid, not a failure.
Guid ReadGuid(const TSettingsKey& key, const QString& name)
{
    return GuidFromText(key.ReadString(name)).value_or(Guid {});
}

} // namespace

TUserFilter ReadExtFilterEntry(const TSettingsKey& key)
{
    TUserFilter filter;
    filter.Disabled = key.ReadBool("Disabled");
    filter.ftype = key.ReadInteger("ftype");
    filter.dispname = key.ReadString("dispname");
    filter.path = key.ReadString("path");
    filter.name = key.ReadString("name");
    filter.clsid = ReadGuid(key, "clsid");
    filter.LoadType = key.ReadInteger("LoadType");
    filter.Merit = key.ReadInteger("Merit");
    filter.ext = key.ReadString("ext");
    // Types stand in pairs, Guid0 with Guid1, Guid2 with Guid3, up to the first gap. The test asks
    // for the second of a pair, so a lone major type at the end is left out.
    for (int number = 0; key.ValueExists(GuidName(number + 1)); number += 2)
        filter.MediaTypes.push_back({ ReadGuid(key, GuidName(number)), ReadGuid(key, GuidName(number + 1)) });
    return filter;
}

void WriteExtFilterEntry(const TSettingsKey& key, const TUserFilter& filter)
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
    // Goes on behind the last number written: an entry that shrinks from three pairs to one writes
    // Guid0 and Guid1 and deletes Guid2 to Guid5, which would otherwise be read as its types.
    for (; key.ValueExists(GuidName(number)); number++)
        key.DeleteValue(GuidName(number));
}

TSettingsKey UserFilterList(TSettingsStore& settings) { return settings.OpenIdentity().Open("UseFilterList"); }

TSettingsKey ExtCodecList(TSettingsStore& settings) { return settings.OpenIdentity().Open("ExtCodecList"); }

std::vector<TUserFilter> ReadAllUserFilters(const TSettingsKey& list)
{
    std::vector<TUserFilter> filters;
    for (const QString& name : list.GetKeyNames())
        filters.push_back(ReadExtFilterEntry(list.Open(name)));
    return filters;
}

std::vector<TUserFilter> ReadUserFilters(const TSettingsKey& list)
{
    std::vector<TUserFilter> filters = ReadAllUserFilters(list);
    std::erase_if(filters, [](const TUserFilter& filter) { return filter.Disabled; });
    return filters;
}

void WriteUserFilters(const TSettingsKey& list, const std::vector<TUserFilter>& filters)
{
    // The old subkeys go first, or a list that got shorter would keep its former last entries.
    for (const QString& name : list.GetKeyNames())
        list.DeleteKey(name);
    for (size_t i = 0; i < filters.size(); i++)
        WriteExtFilterEntry(list.Open("Filter" + QString::number(i)), filters[i]);
}

void SaveFilterToExtFilterList(const TSettingsKey& list, const TBaseGraphFilter& failing)
{
    // Takes the disabled entries too: the list is written back whole and would lose them.
    std::vector<TUserFilter> filters = ReadAllUserFilters(list);
    const auto isSame = [&](const TUserFilter& each) { return each.ClassID() == failing.ClassID; };
    for (TUserFilter& each : filters) {
        // An entry that already asks for the unlikely merit agrees with the new one and stays as
        // it is.
        if (isSame(each) && each.LoadType != TUserFilter::Unlikely)
            each.Disabled = true;
    }
    TUserFilter entry;
    entry.name = failing.Name;
    entry.clsid = failing.ClassID;
    entry.LoadType = TUserFilter::Unlikely;
    filters.push_back(entry);
    WriteUserFilters(list, filters);
}

std::unique_ptr<TBaseGraphFilter> CreateExtFilterCandidate(
    const std::vector<TUserFilter>& codecs, int skip, uint32_t categories, std::vector<TypePair> types, int64_t merit)
{
    for (const TUserFilter& codec : codecs) {
        // `skip` counts down at matching codecs alone, as && stops before it at the others. With
        // categories 4, skip 1 and Merit 4, 2 and 6, the first match uses up the skip, 2 is passed
        // over and 6 is chosen.
        if ((uint32_t(codec.Merit) & categories) && skip-- == 0)
            return codec.Candidate(merit, std::move(types));
    }
    return nullptr;
}

QString DisplayNameOf(const RegisteredFilter& filter)
{
    return GuidText(filter.category) + '\\' + GuidText(filter.classId);
}

Guid TUserFilter::ClassID() const
{
    // Without a backslash indexOf gives -1, so the whole text is tried as a Guid. If that fails
    // too, clsid counts.
    return ftype == Registered ? GuidFromText(QStringView(dispname).mid(dispname.indexOf('\\') + 1)).value_or(clsid)
                               : clsid;
}

bool TUserFilter::Reads(const QString& extension) const
{
    static const QRegularExpression separators("[ ,;]+");
    return ext.isEmpty() || ext.split(separators, Qt::SkipEmptyParts).contains(extension, Qt::CaseInsensitive);
}

std::unique_ptr<TBaseGraphFilter> TUserFilter::Candidate(int64_t merit, std::vector<TypePair> types) const
{
    // A registered filter goes by its class alone; the types are not handed on.
    if (ftype == Registered)
        return std::make_unique<TRegisteredGraphFilter>(ClassID(), merit);
    return std::make_unique<TModuleGraphFilter>(
        clsid, merit, ftype == InModule ? path : QString(), name, std::move(types));
}

std::unique_ptr<TBaseGraphFilter> TUserFilter::Candidate() const
{
    // Merit counts for all kinds but the first two, thus for Source as well. The cast brings back
    // merits from 0x80000000 up, which the int field holds as negative numbers.
    const int64_t merit = LoadType == Preferred ? MeritTop(20)
        : LoadType == Unlikely                  ? MeritUnlikely
                                                : MeritToInt64(uint32_t(Merit));
    return Candidate(merit, MediaTypes);
}
