// The room on the disk in which a film is kept while it plays. It grows with what arrives. One thread writes, others
// read what is there already.
#pragma once

#include <QString>

#include <cstdint>
#include <memory>
#include <span>

class TDownloadCache {
public:
    // Null: there is no room for so much.
    static std::unique_ptr<TDownloadCache> Create(int64_t size);
    ~TDownloadCache(); // gives the room back

    const QString FileName; // for this process alone

    bool Write(int64_t position, std::span<const char> bytes);
    bool Read(int64_t position, std::span<std::byte> to) const;
    bool HasRoom(int64_t size) const; // beside what others need meanwhile
    void Drop(int64_t from, int64_t to);

private:
    explicit TDownloadCache(int file)
        : FileName("/proc/self/fd/" + QString::number(file))
        , file(file)
    {
    }

    const int file;
};
