#include "capture/television/filters/TPWriteFilter.h"

#include "platform/graph/Formats.h"

void TTPWriteFilter::SetSampleHook(std::function<void(const Sample&)> newHook)
{
    std::lock_guard hold(hookLock);
    hook = std::move(newHook);
}

QString TTPWriteFilter::Extension() const
{
    return Input().Type().subtype == MEDIASUBTYPE_MPEG2_PROGRAM ? ".mpg" : ".ts";
}

bool TTPWriteFilter::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Stream
        && (type.subtype == MEDIASUBTYPE_MPEG2_TRANSPORT || type.subtype == MEDIASUBTYPE_MPEG2_PROGRAM);
}

Result TTPWriteFilter::Receive(SampleRef sample)
{
    std::lock_guard hold(hookLock);
    if (hook)
        hook(*sample);
    return S_OK;
}
