/*
 * Keeps the machine's filter table and its stored copy in the settings in step. LoadRegistrations
 * brings the stored entries into the table; the other functions change both, so that a change
 * holds at once and after the next load. Filters of the program itself, known by their empty file
 * name, can't be replaced by a module or removed here, only given another merit. Their first merit
 * is noted before a change, because the table then holds just the new one.
 */
#include "engine/builder/registered/Registrations.h"

#include "core/texts/MessageTable.h"
#include "engine/builder/registered/ModuleFilters.h"
#include "filterbase/modules/FilterModule.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {

constexpr TMessage takenClass { "FilterClassTakenMsg", "%s: 이 프로그램의 필터와 식별자가 같습니다." };

// An entry for each class, with the fields of TUserFilter and some more. One of a built-in filter has only its merit.
TSettingsKey Instances(TSettingsStore& settings) { return settings.OpenIdentity().Open("FilterInstances"); }

bool IsBuiltIn(const RegisteredFilter* filter) { return filter && filter->fileName.isEmpty(); }

// What the program gives one of its own filters. To be asked before somebody changes it.
uint32_t FirstMerit(const RegisteredFilter& builtIn)
{
    static std::mutex lock;
    static std::map<Guid, uint32_t> merits;
    const std::lock_guard hold(lock);
    // try_emplace keeps the first value: noted with 5 and asked again after a change to 9, it
    // still returns 5.
    return merits.try_emplace(builtIn.classId, builtIn.merit).first->second;
}

RegisteredFilter ReadInstance(const TSettingsKey& key)
{
    const TUserFilter stored = ReadExtFilterEntry(key);
    RegisteredFilter filter;
    filter.classId = stored.clsid;
    filter.name = stored.name;
    filter.category = GuidFromText(key.ReadString("category")).value_or(CLSID_LegacyAmFilterCategory);
    filter.merit = uint32_t(stored.Merit);
    filter.isRenderer = key.ReadBool("renderer");
    // The stored types are one flat list without their division into pins, so a single pin takes
    // them all.
    filter.pins.push_back({ false, stored.MediaTypes });
    filter.fileName = stored.path;
    filter.version = uint32_t(key.ReadInteger("version"));
    // Captures copies, since `stored` is gone when the filter is made.
    filter.create = [path = stored.path, classId = stored.clsid] { return CreateFromDll(path, classId); };
    return filter;
}

void WriteInstance(const TSettingsKey& key, const RegisteredFilter& filter)
{
    WriteExtFilterEntry(key, UserFilterOf(filter));
    key.WriteString("category", GuidText(filter.category));
    key.WriteBool("renderer", filter.isRenderer);
    key.WriteInteger("version", int(filter.version));
}

bool AreAlike(const RegisteredFilter& a, const RegisteredFilter& b)
{
    // Compares InputTypes() and not the pins, whose division is lost in storage.
    return a.merit == b.merit && a.name == b.name && a.category == b.category && a.isRenderer == b.isRenderer
        && a.fileName == b.fileName && a.InputTypes() == b.InputTypes();
}

} // namespace

void LoadRegistrations(TSettingsStore& settings)
{
    FilterTable& table = FilterTable::Machine();
    const TSettingsKey instances = Instances(settings);
    for (const QString& name : instances.GetKeyNames()) {
        const std::optional<Guid> classId = GuidFromText(name);
        const RegisteredFilter* known = classId ? table.Find(*classId) : nullptr;
        const TSettingsKey key = instances.Open(name);
        // A built-in filter starts from its row in the table, as its key need hold nothing but the
        // merit.
        RegisteredFilter filter = IsBuiltIn(known) ? *known : ReadInstance(key);
        // Has to come before Register below, which puts the stored merit in the place of the first
        // one.
        if (IsBuiltIn(known))
            FirstMerit(*known);
        filter.merit = uint32_t(key.ReadInteger("Merit"));
        // The key's name must be a class and agree with the filter's own. A filter that is not
        // built in also needs a module, or nothing could create it.
        const bool isWhole = classId && filter.classId == *classId && (IsBuiltIn(known) || !filter.fileName.isEmpty());
        if (isWhole && !(known && AreAlike(*known, filter)))
            table.Register(std::move(filter));
    }
}

Result RegisterDllFile(TSettingsStore& settings, const QString& path)
{
    std::vector<RegisteredFilter> filters;
    Result result = ReadFilterModule(path, filters);
    for (RegisteredFilter& filter : filters) {
        if (IsBuiltIn(FilterTable::Machine().Find(filter.classId))) {
            NotePlugInProblem(path, takenClass.With(filter.name));
            // One refused filter makes the whole call report failure, but the others of the module
            // are still registered.
            result = E_ACCESSDENIED;
            continue;
        }
        if (filter.category == Guid {})
            filter.category = CLSID_LegacyAmFilterCategory;
        // Stored before the next line moves the filter away.
        WriteInstance(Instances(settings).Open(GuidText(filter.classId)), filter);
        FilterTable::Machine().Register(std::move(filter));
    }
    return result;
}

Result UnregisterDllFile(TSettingsStore& settings, const QString& path)
{
    std::vector<RegisteredFilter> registered;
    for (const RegisteredFilter* row : FilterTable::Machine().All()) {
        // Built-in rows have an empty file name, so an empty path would match them all. The rows
        // are copied because the removal below changes the table.
        if (!path.isEmpty() && row->fileName == path)
            registered.push_back(*row);
    }
    std::vector<RegisteredFilter> left = registered;
    const Result result = ClearFilterModule(path, left);
    for (const RegisteredFilter& filter : registered) {
        // What ClearFilterModule leaves in `left` stays registered; the rest is removed, even when
        // the result is a failure.
        if (!std::ranges::count(left, filter.classId, &RegisteredFilter::classId))
            RemoveFilterInstanceKeys(settings, filter.classId);
    }
    return result;
}

bool RemoveFilterInstanceKeys(TSettingsStore& settings, const Guid& classId)
{
    if (IsBuiltIn(FilterTable::Machine().Find(classId)))
        return false;
    // The key goes even if the table doesn't know the class; the return value then tells only
    // about the table.
    Instances(settings).DeleteKey(GuidText(classId));
    return FilterTable::Machine().Unregister(classId);
}

bool ChangeFilterMerit(TSettingsStore& settings, const Guid& classId, uint32_t merit)
{
    const RegisteredFilter* known = FilterTable::Machine().Find(classId);
    if (!known)
        return false;
    if (IsBuiltIn(known))
        FirstMerit(*known);
    RegisteredFilter filter = *known;
    filter.merit = merit;
    // Writes this one value, so the key of a built-in filter holds no other field on its account.
    Instances(settings).Open(GuidText(known->classId)).WriteInteger("Merit", int(merit));
    FilterTable::Machine().Register(std::move(filter));
    return true;
}

bool ResetFilterMerit(TSettingsStore& settings, const Guid& classId)
{
    const RegisteredFilter* known = FilterTable::Machine().Find(classId);
    // The first test also covers an unknown class, for which `known` is null. The first merit is
    // stored like any other, so the key remains.
    return IsBuiltIn(known) && ChangeFilterMerit(settings, classId, FirstMerit(*known));
}
