#include "filterbase/BuiltInFilters.h"

#include <map>
#include <mutex>

namespace {

std::mutex lock;
std::map<Guid, TMakeBuiltIn> makers; // guarded by lock

} // namespace

void RegisterBuiltInFilter(const Guid& classId, TMakeBuiltIn make)
{
    std::lock_guard hold(lock);
    makers[classId] = std::move(make);
}

std::shared_ptr<Filter> CreateBuiltInFilter(const TBuiltInRequest& request)
{
    TMakeBuiltIn make;
    {
        std::lock_guard hold(lock);
        const auto found = makers.find(request.ClassId);
        if (found != makers.end())
            make = found->second;
    }
    return make ? make(request) : nullptr;
}
