// sources/network/DownloadCache.h
// The room on the disk in which a film is kept while it plays. One thread writes, others read what is there already.
#pragma once

#include <QString>

#include <cstdint>
#include <memory>
#include <span>

class TDownloadCache {
public:
    // Takes the first of the numbered files that no other window uses. Null: there is no room for so much.
    static std::unique_ptr<TDownloadCache> Create(int64_t size);
    ~TDownloadCache(); // gives the room back

    const QString FileName;

    bool Write(int64_t position, std::span<const char> bytes);
    bool Read(int64_t position, std::span<std::byte> to) const;

private:
    TDownloadCache(QString fileName, int file)
        : FileName(std::move(fileName))
        , file(file)
    {
    }

    const int file;
};
