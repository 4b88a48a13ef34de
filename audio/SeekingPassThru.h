// Seeks for a filter by asking whoever seeks above it. A filter that has something to add overrides that.
#pragma once

#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

// Answers seeking calls for a filter by handing them to whatever Above finds at that moment;
// nothing is remembered between calls. A subclass supplies Above and may override single calls.
// With nobody above, the capabilities are 0 and the other calls return E_NOTIMPL.
class TSeekingPassThru : public Object, public IMediaSeeking {
public:
    explicit TSeekingPassThru(Filter& owner)
        : owner(owner)
    {
    }
    // The pointer leads to this object but shares the ownership of the filter, so whoever holds it
    // keeps the filter alive. This object must therefore last as long as its owner does.
    std::shared_ptr<Object> Shared() override { return { owner.Shared(), this }; }

    uint32_t Capabilities() override
    {
        const auto above = Above();
        return above ? above->Capabilities() : 0;
    }
    Result GetDuration(Time& duration) override { return Pass(&IMediaSeeking::GetDuration, duration); }
    Result GetStopPosition(Time& stop) override { return Pass(&IMediaSeeking::GetStopPosition, stop); }
    Result GetPositions(Time& current, Time& stop) override
    {
        return Pass(&IMediaSeeking::GetPositions, current, stop);
    }
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override
    {
        return Pass(&IMediaSeeking::SetPositions, current, currentFlags, stop, stopFlags);
    }
    Result SetRate(double rate) override { return Pass(&IMediaSeeking::SetRate, rate); }
    Result GetRate(double& rate) override { return Pass(&IMediaSeeking::GetRate, rate); }

protected:
    virtual std::shared_ptr<IMediaSeeking> Above() const = 0; // null: nobody

    Filter& owner;

private:
    template <class Call, class... Arguments> Result Pass(Call call, Arguments&... arguments)
    {
        // The local pointer keeps the target alive during the call. Arguments pass by reference,
        // so that results land in the caller's variables.
        const auto above = Above();
        return above ? (*above.*call)(arguments...) : E_NOTIMPL;
    }
};
