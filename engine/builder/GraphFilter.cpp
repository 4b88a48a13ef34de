#include "engine/builder/GraphFilter.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/MediaTypes.h"
#include "filterbase/modules/FilterModule.h"

#include <algorithm>

namespace {

bool MatchesMajor(const Guid& a, const Guid& b) { return a == Guid {} || b == Guid {} || a == b; }

bool MatchesSubtype(Guid a, const Guid& b)
{
    if (MatchesMajor(a, b))
        return true;
    const uint32_t code = std::exchange(a.a, b.a);
    return a == b && SameFourCCText(code, b.a);
}

} // namespace

TBaseGraphFilter::TBaseGraphFilter(const Guid& classId, int64_t merit, QString name, std::vector<TypePair> types)
    : ClassID(classId)
    , Merit(merit)
    , Name(std::move(name))
    , MediaTypes(std::move(types))
{
}

bool TBaseGraphFilter::AcceptsTypes(const std::vector<TypePair>& offered) const
{
    return std::any_of(MediaTypes.begin(), MediaTypes.end(), [&](const TypePair& mine) {
        return std::any_of(offered.begin(), offered.end(), [&](const TypePair& theirs) {
            return MatchesMajor(mine.major, theirs.major) && MatchesSubtype(mine.subtype, theirs.subtype);
        });
    });
}

bool TBaseGraphFilter::MatchesTypesExactly(const std::vector<TypePair>& offered) const
{
    return std::any_of(MediaTypes.begin(), MediaTypes.end(), [&](const TypePair& mine) {
        return mine.major != Guid {} && mine.subtype != Guid {}
        && std::find(offered.begin(), offered.end(), mine) != offered.end();
    });
}

// ---- registered -----------------------------------------------------------------------------------

TRegisteredGraphFilter::TRegisteredGraphFilter(
    const RegisteredFilter* row, const Guid& classId, int64_t merit, std::vector<TypePair> types)
    : TBaseGraphFilter(row ? row->classId : classId, merit, row ? row->name : QString(), std::move(types))
    , row(row)
{
}

TRegisteredGraphFilter::TRegisteredGraphFilter(const RegisteredFilter& row)
    : TRegisteredGraphFilter(&row, row.classId, MeritToInt64(row.merit), row.InputTypes())
{
}

TRegisteredGraphFilter::TRegisteredGraphFilter(const Guid& classId, int64_t merit, std::vector<TypePair> types)
    : TRegisteredGraphFilter(FilterTable::Machine().Find(classId), classId, merit, std::move(types))
{
}

TRegisteredGraphFilter::TRegisteredGraphFilter(const Guid& classId, int64_t merit)
    : TRegisteredGraphFilter(classId, merit, [&] {
        const auto* row = FilterTable::Machine().Find(classId);
        return row ? row->InputTypes() : std::vector<TypePair>();
    }())
{
}

std::shared_ptr<Filter> TRegisteredGraphFilter::CreateFilter(const TFilterContext&) const
{
    return row && row->create ? row->create() : nullptr;
}

// ---- others ---------------------------------------------------------------------------------------

TModuleGraphFilter::TModuleGraphFilter(const Guid& classId, int64_t merit, QString name, std::vector<TypePair> types)
    : TModuleGraphFilter(classId, merit, {}, std::move(name), std::move(types))
{
}

TModuleGraphFilter::TModuleGraphFilter(
    const Guid& classId, int64_t merit, QString path, QString name, std::vector<TypePair> types)
    : TBaseGraphFilter(classId, merit, std::move(name), std::move(types))
    , path(std::move(path))
{
}

std::shared_ptr<Filter> TModuleGraphFilter::CreateFilter(const TFilterContext&) const
{
    return path.isEmpty() ? nullptr : CreateFromDll(path, ClassID);
}

TBuiltInGraphFilter::TBuiltInGraphFilter(const Guid& classId, int64_t merit, QString name, std::vector<TypePair> types)
    : TBaseGraphFilter(classId, merit, std::move(name), std::move(types))
{
}

std::shared_ptr<Filter> TBuiltInGraphFilter::CreateFilter(const TFilterContext& context) const
{
    // These two merits are those of spare decoders: behind all others, and before all others on a disc.
    return CreateBuiltInFilter({ ClassID, context, Merit == MeritLow || Merit == MeritTop(100), 0 });
}
