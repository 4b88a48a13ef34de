// A station, or another stream without end, for one of the player's own parsers.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/filters/SplitterEvents.h"
#include "sources/network/StreamingCache.h"
#include "sources/readers/AsyncReader.h"

class TStreamingReader : public TAsyncReader, public IFileSourceFilter, public IInterruptible, public IStreamTitle {
public:
    explicit TStreamingReader(TFilterContext context = {});
    Guid ClassId() const override;

    // E_FAIL without asking the server, unless it is known to send such a stream.
    Result Load(const QString& address, const MediaType* type = nullptr) override;
    QString FileName() const override { return address; }
    void Interrupt() override;
    QString StreamTitle() const override;

private:
    class TStream;
    struct TShared;

    const TFilterContext context;
    const std::shared_ptr<TShared> shared;
    QString address;
};
