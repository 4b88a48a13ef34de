// Readers whose type names the container that they have found.
#pragma once

#include "platform/filters/PatientFile.h"
#include "sources/readers/AsyncReader.h"

class QIODevice;

// A reader whose bytes have no name under which others, such as the reader of tags, could open them.
class ISourceStreamAccess {
public:
    virtual ~ISourceStreamAccess() = default;
    virtual QIODevice* SourceStream() = 0; // null: none is loaded. Only while nothing flows.
};

class TAsyncFileReader : public TAsyncReader, public IFileSourceFilter, public IInterruptible, public IReadsFile {
public:
    explicit TAsyncFileReader(int cacheOption = 0); // MiB that are read ahead
    Guid ClassId() const override;

    Result Load(const QString& fileName, const MediaType* type = nullptr) override; // once
    QString FileName() const override { return fileName; }
    void Interrupt() override;
    PatientFile::Kind FileKind() const override;
    void PassOverSpots() override;

protected:
    void Take(std::unique_ptr<QIODevice> source, const MediaType* type);

private:
    struct TFile;
    class TAsyncFileStream;

    const int cacheOption;
    const std::shared_ptr<TFile> file;
    QString fileName;
};

// For a stream that somebody hands over, open and able to seek. It needs no Load.
class TIStreamReader : public TAsyncFileReader, public ISourceStreamAccess {
public:
    explicit TIStreamReader(std::unique_ptr<QIODevice> stream, const QString& fileName = {});
    QString FileName() const override { return fileName; }
    QIODevice* SourceStream() override { return source; }

private:
    const QString fileName;
    QIODevice* const source;
};
