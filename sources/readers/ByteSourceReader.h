// A reader of what isn't a file of its own: it lies inside an archive or a disc image.
#pragma once

#include "core/streams/ByteSource.h"
#include "sources/readers/AsyncFileReader.h"

#include <QIODevice>

// The item isn't there, or can't be had.
class EOpenFailed : public std::runtime_error {
public:
    explicit EOpenFailed(Result outcome, const char* why = "")
        : runtime_error(why)
        , Outcome(outcome)
    {
    }
    const Result Outcome;
};

class TByteSourceReader : public TAsyncReader,
                          public IFileSourceFilter,
                          public IInterruptible,
                          public ISourceStreamAccess {
public:
    TByteSourceReader();
    Result Load(const QString& fileName, const MediaType* type = nullptr) override; // once
    QString FileName() const override { return fileName; }
    void Interrupt() override;
    QIODevice* SourceStream() override; // null too while it arrives: the end, where some tags stand, may take long

protected:
    // It may wait, in reads of what Guard has seen. Throws EOpenFailed or EReadFailed.
    virtual std::shared_ptr<IByteSource> Open(const QString& name) = 0;
    template <class Source> std::shared_ptr<Source> Guard(std::shared_ptr<Source> source)
    {
        Keep(source);
        return source;
    }

private:
    class TStream;
    struct TWait;
    void Keep(std::shared_ptr<IByteSource> source);

    const std::shared_ptr<TWait> wait; // the stream has it too, which lives longer than this
    QString fileName;
    std::unique_ptr<QIODevice> device;
};
