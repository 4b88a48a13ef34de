/*
 * Opens a file or throws, and answers size() from a remembered number that is renewed when two
 * seconds have passed.
 */
#include "core/streams/GrowingFileStream.h"

#include "platform/text/Files.h"

#include <cerrno>

using namespace std::chrono_literals;

TGrowingFileStream::TGrowingFileStream(const QString& fileName, OpenMode mode)
{
    if (OpenFile(*this, fileName, mode))
        return;
    // Read at once, before another call can change errno.
    const QString reason = qt_error_string(errno);
    const QString text = mode & (Truncate | NewOnly) ? "Cannot create file \"%1\". %2" : "Cannot open file \"%1\". %2";
    throw EStreamError(text.arg(fileName, reason).toStdString());
}

qint64 TGrowingFileStream::size() const
{
    const auto now = std::chrono::steady_clock::now();
    if (now >= lookUpAt) {
        knownSize = QFile::size();
        lookUpAt = now + 2s;
    }
    return knownSize;
}

qint64 TGrowingFileStream::writeData(const char* data, qint64 length)
{
    // The remembered size may no longer hold after a write, so the next size() asks the file.
    lookUpAt = {};
    return QFile::writeData(data, length);
}
