#include "filterbase/modules/FilterModule.h"

#include "core/texts/MessageTable.h"

#include <algorithm>
#include <list>

namespace {

constexpr TMessage otherVersion { "PlugInOtherFiltersMsg",
    "버전 %d의 필터 인터페이스로 만들었습니다. 이 프로그램의 것은 %d입니다." };
constexpr TMessage failure { "PlugInFilterFailedMsg", "필터를 등록하거나 만들지 못했습니다: %s" };

using TRegister = Result(FilterTable&);
constexpr const char* registers = "DllRegisterServer";
constexpr const char* unregisters = "DllUnregisterServer";

struct TLoadedModule {
    QString FileName;
    TCodecModule Module;
    FilterTable Filters; // goes before its module
};

std::mutex lock;
// Guarded by lock, but for what a module has once it stands here. Never freed: see the header.
std::list<TLoadedModule>& Loaded()
{
    static auto& loaded = *new std::list<TLoadedModule>;
    return loaded;
}

// A fault that can be caught must not pass through code that knows nothing of it.
template <class Work> auto Guarded(const QString& fileName, Work work) -> decltype(work())
{
    const TPlugInTrial trial(fileName);
    try {
        return work();
    } catch (const std::exception& fault) {
        NotePlugInProblem(fileName, failure.With(QString::fromUtf8(fault.what())));
    } catch (...) {
        NotePlugInProblem(fileName, failure.With(QString("?")));
    }
    return {};
}

TCodecModule Load(const QString& fileName)
{
    const TCodecModule module = LoadPlugIn(fileName);
    return module && HasFilterInterface(module, fileName) ? module : TCodecModule();
}

Result Call(const TCodecModule& module, const QString& fileName, const char* name, FilterTable& table)
{
    TRegister* entry = nullptr;
    if (!module)
        return E_FAIL;
    if (!module.Bind(entry, name)) {
        if (name == registers) // the other one may be missing
            NoteMissingExport(fileName, name);
        return E_FAIL;
    }
    return Guarded(fileName, [&] { return std::optional(entry(table)); }).value_or(E_FAIL);
}

// Without anything that lies in the module: a text may be a literal of it.
RegisteredFilter Outlasting(const RegisteredFilter& row, const QString& fileName)
{
    RegisteredFilter filter = row;
    filter.name = QString(row.name.constData(), row.name.size());
    filter.fileName = fileName;
    filter.create = [fileName, classId = row.classId] { return CreateFromDll(fileName, classId); };
    return filter;
}

std::vector<RegisteredFilter> RowsOf(const FilterTable& table, const QString& fileName)
{
    std::vector<RegisteredFilter> rows;
    for (const RegisteredFilter* row : table.All())
        rows.push_back(Outlasting(*row, fileName));
    return rows;
}

std::shared_ptr<Filter> Create(const TLoadedModule& from, const Guid& classId)
{
    return Guarded(from.FileName, [&] { return from.Filters.Create(classId); });
}

const TLoadedModule* FindLoaded(const QString& fileName)
{
    const std::lock_guard hold(lock);
    const auto found = std::ranges::find(Loaded(), fileName, &TLoadedModule::FileName);
    return found == Loaded().end() ? nullptr : &*found;
}

} // namespace

bool HasFilterInterface(const TCodecModule& module, const QString& fileName)
{
    constexpr auto name = "VTLFilterVersion";
    uint32_t (*version)() = nullptr;
    if (!module.Bind(version, name)) {
        NoteMissingExport(fileName, name);
        return false;
    }
    if (const uint32_t made = version(); made != filterInterfaceVersion) {
        NotePlugInProblem(fileName, otherVersion.With(int(made), int(filterInterfaceVersion)));
        return false;
    }
    return true;
}

Result ReadFilterModule(const QString& fileName, std::vector<RegisteredFilter>& filters)
{
    const TCodecModule module = Load(fileName);
    FilterTable table;
    const Result result = Call(module, fileName, registers, table);
    for (RegisteredFilter& row : RowsOf(table, fileName))
        filters.push_back(std::move(row));
    return result;
}

Result ClearFilterModule(const QString& fileName, std::vector<RegisteredFilter>& filters)
{
    const TCodecModule module = Load(fileName);
    FilterTable table;
    for (const RegisteredFilter& filter : filters)
        table.Register(filter);
    const Result result = Call(module, fileName, unregisters, table);
    if (Succeeded(result))
        filters = RowsOf(table, fileName);
    return result;
}

std::shared_ptr<Filter> CreateFromDll(const QString& fileName, const Guid& classId)
{
    if (const TLoadedModule* loaded = FindLoaded(fileName))
        return Create(*loaded, classId);
    std::list<TLoadedModule> fresh(1);
    fresh.front().FileName = fileName;
    fresh.front().Module = Load(fileName);
    if (Failed(Call(fresh.front().Module, fileName, registers, fresh.front().Filters)))
        return nullptr;
    auto filter = Create(fresh.front(), classId);
    if (filter) {
        const std::lock_guard hold(lock);
        Loaded().splice(Loaded().end(), fresh);
    }
    return filter;
}

QString FindFilterModulePath(const Guid& classId)
{
    {
        const std::lock_guard hold(lock);
        for (const TLoadedModule& each : Loaded()) {
            if (each.Filters.Find(classId))
                return each.FileName;
        }
    }
    const RegisteredFilter* row = FilterTable::Machine().Find(classId);
    return row ? row->fileName : QString();
}
