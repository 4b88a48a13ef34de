// Windows Media from servers that stream it ("mms://", "mmst://", and those that do so over HTTP), for the parser of
// that container.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/filters/SplitterEvents.h"
#include "sources/network/NetworkSource.h"
#include "sources/readers/AsyncReader.h"

class TNetworkReader : public TAsyncReader, public IFileSourceFilter, public IInterruptible, public IAMOpenProgress {
public:
    explicit TNetworkReader(TFilterContext context = {});
    Guid ClassId() const override;

    Result Load(const QString& address, const MediaType* type = nullptr) override;
    QString FileName() const override { return address; }
    void Interrupt() override;

    double QueryProgress() const override { return 1; } // nothing is kept of it

private:
    bool Open(const std::shared_ptr<TNetworkSource>& source);

    const TFilterContext context;
    QString address;

    std::mutex lock; // guards what follows
    std::shared_ptr<TNetworkSource> current;
    bool isLeft = false;
};
