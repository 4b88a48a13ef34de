// Where a broadcast is recorded from, as it came.
#pragma once

#include "capture/television/StreamTap.h"
#include "platform/graph/RendererFilter.h"

inline constexpr Guid CLSID_TPWriteFilter = "{72E2BA6A-A1F8-4AB0-B87F-D9CA2E462E51}"_guid;

class TBroadcastTap : public RendererFilter, public IStreamTap {
public:
    Guid ClassId() const override { return CLSID_TPWriteFilter; }

    void SetSampleHook(std::function<void(const Sample&)> newHook) override;
    QString Extension() const override;

    // Nobody has to wait for it. A broadcast never ends, though for a while it may have neither pictures nor sound.
    bool IsReady() const override { return true; }
    bool HasEnded() const override { return false; }

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result Receive(SampleRef sample) override;

private:
    std::mutex hookLock;
    std::function<void(const Sample&)> hook; // guarded by hookLock
};
