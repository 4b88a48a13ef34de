#include "capture/television/filters/BroadcastTap.h"

#include "platform/graph/Formats.h"

void TBroadcastTap::SetSampleHook(std::function<void(const Sample&)> newHook)
{
    std::lock_guard hold(hookLock);
    hook = std::move(newHook);
}

QString TBroadcastTap::Extension() const
{
    return Input().Type().subtype == MEDIASUBTYPE_MPEG2_PROGRAM ? ".mpg" : ".ts";
}

bool TBroadcastTap::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Stream
        && (type.subtype == MEDIASUBTYPE_MPEG2_TRANSPORT || type.subtype == MEDIASUBTYPE_MPEG2_PROGRAM);
}

Result TBroadcastTap::Receive(SampleRef sample)
{
    std::lock_guard hold(hookLock);
    if (hook)
        hook(*sample);
    return S_OK;
}
