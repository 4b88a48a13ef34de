/*
 * Turns the rows that a module registers into entries that ask for the merit they were registered
 * with.
 */
#include "engine/builder/registered/FakeFilterMapper2.h"

#include "filterbase/modules/FilterModule.h"

TFakeFilter FakeFilterOf(const RegisteredFilter& filter)
{
    TFakeFilter fake;
    // A row without a file name belongs to no module and can be named by its class alone.
    fake.ftype = filter.fileName.isEmpty() ? TFakeFilter::Registered : TFakeFilter::InModule;
    fake.path = filter.fileName;
    fake.name = filter.name;
    fake.clsid = filter.classId;
    fake.MediaTypes = filter.InputTypes();
    fake.LoadType = TFakeFilter::WithMerit;
    fake.Merit = int(filter.merit);
    return fake;
}

Result TFakeFilterMapper2::CaptureDllRegistration(const QString& path)
{
    std::vector<RegisteredFilter> held;
    const Result result = ReadFilterModule(path, held);
    // Runs whatever the result is, so rows held before a failure are kept.
    for (const RegisteredFilter& filter : held)
        Filters.push_back(FakeFilterOf(filter));
    return result;
}
