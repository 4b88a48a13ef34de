// A file that may still grow while it is read: a recording, a download.
#pragma once

#include <QFile>

#include <chrono>
#include <stdexcept>

class EStreamError : public std::runtime_error {
    using runtime_error::runtime_error;
};

class TGrowingFileStream : public QFile {
public:
    // Throws EStreamError when there can't be such a file.
    explicit TGrowingFileStream(const QString& fileName, OpenMode mode = ReadOnly);

    // Asked for often while playing, and slow on a distant disk: looked up every two seconds.
    qint64 size() const override;

protected:
    qint64 writeData(const char* data, qint64 length) override;

private:
    mutable qint64 knownSize = 0;
    mutable std::chrono::steady_clock::time_point lookUpAt; // the next time
};
