// A film on a server, for any splitter: it can be read at every place, and what has arrived stays on the disk.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/filters/SplitterEvents.h"
#include "sources/network/UrlFileStream.h"
#include "sources/readers/AsyncReader.h"

#include <atomic>

class TURLFileReader : public TAsyncReader, public IFileSourceFilter, public IInterruptible, public IAMOpenProgress {
public:
    explicit TURLFileReader(TFilterContext context = {});
    Guid ClassId() const override;

    // E_FAIL without asking the server, where it is known already that the machine's reader does better.
    Result Load(const QString& address, const MediaType* type = nullptr) override;
    QString FileName() const override { return address; }
    void Interrupt() override { file->Leave(); }

    double QueryProgress() const override;
    double ReadyAhead() const override;
    int64_t ArrivedInOrder() const override;
    bool WaitShortlyFor(double share) override;
    QString CacheName() const override { return file->CacheName(); }
    int64_t WholeSize() const override { return isLoaded ? file->Size() : 0; }

private:
    class TStream;

    const TFilterContext context;
    const std::shared_ptr<TUrlFileStream> file;
    QString address;
    std::atomic<bool> isLoaded { false };
};
