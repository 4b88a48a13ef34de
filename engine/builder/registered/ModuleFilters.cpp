/*
 * Converts what a module registers into user entries, which can be offered as candidates or
 * stored.
 */
#include "engine/builder/registered/ModuleFilters.h"

#include "filterbase/modules/FilterModule.h"

TUserFilter UserFilterOf(const RegisteredFilter& filter)
{
    TUserFilter fake;
    fake.ftype = filter.fileName.isEmpty() ? TUserFilter::Registered : TUserFilter::InModule;
    fake.path = filter.fileName;
    fake.name = filter.name;
    fake.clsid = filter.classId;
    fake.MediaTypes = filter.InputTypes();
    fake.LoadType = TUserFilter::WithMerit;
    // Merits from 0x80000000 up turn negative here, so who reads the field has to cast it back to
    // uint32_t.
    fake.Merit = int(filter.merit);
    return fake;
}

Result TModuleFilters::CaptureDllRegistration(const QString& path)
{
    std::vector<RegisteredFilter> held;
    const Result result = ReadFilterModule(path, held);
    // A failed read doesn't skip this: the rows held until then count.
    for (const RegisteredFilter& filter : held)
        Filters.push_back(UserFilterOf(filter));
    return result;
}
