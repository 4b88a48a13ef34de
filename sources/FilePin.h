// What the sources have in common that read a file and make their samples themselves.
#pragma once

#include "filterbase/graph/SeekingPin.h"
#include "filterbase/streams/FileSource.h"

class TFilePin : public TSeekingPin {
public:
    TFilePin(Filter& filter, QString name, std::shared_ptr<IByteSource> bytes);
    std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;

protected:
    virtual size_t LargestSample() const = 0;

    // The sample that begins at `Position`, which it moves on. S_FALSE: the media end there. May throw EReadFailed.
    virtual Result MakeSample(Sample& sample, std::stop_token stop) = 0;

    void OnThreadStartPlay() override;

    // From one place of the media to another, on the time line of what plays now.
    void SetTimes(Sample& sample, Time from, Time to) const;

    const std::shared_ptr<IByteSource> bytes;
    Time Position = 0; // in the media

private:
    Result FillBuffer(Sample& sample, std::stop_token stop) final;
    Result ChangeStop() override;

    std::atomic<Time> reached { 0 };
    Time segment = 0;
};

class TFilePinSource : public TThreadedSource, public IFileSourceFilter, public IInterruptible {
public:
    using TThreadedSource::TThreadedSource;
    QString FileName() const override { return fileName; }
    void Interrupt() override;

protected:
    std::shared_ptr<TFileSource> Open(const QString& name); // null: it can't be read at any place

private:
    QString fileName;
    std::mutex lock;
    std::shared_ptr<TFileSource> file; // guarded by lock, as the next
    bool isLeft = false;
};
