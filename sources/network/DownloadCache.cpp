#include "sources/network/DownloadCache.h"

#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

namespace {

QString CacheFolder() { return (IsPortable() ? UserFolder() : CacheHome() + "vantorel/") + "Temp/"; }

// Older players kept their files under a name, also when they were killed. A lock says that one still plays.
void RemoveOldFiles(const QString& folder)
{
    for (const FileEntry& entry : ListFolder(folder)) {
        const QByteArray name = NativeName(entry.Name);
        const int file = entry.IsFolder || !NameInFolder(entry.Name).startsWith(u"__TempData__")
            ? -1
            : open(name.constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file < 0)
            continue;
        if (flock(file, LOCK_EX | LOCK_NB) == 0)
            unlink(name.constData());
        close(file);
    }
}

} // namespace

std::unique_ptr<TDownloadCache> TDownloadCache::Create(int64_t size)
{
    const QString folder = CacheFolder();
    if (!MakeFolders(folder))
        return nullptr;
    RemoveOldFiles(folder);
    QByteArray name = NativeName(folder + "film-XXXXXX");
    const int file = mkostemp(name.data(), O_CLOEXEC);
    if (file < 0)
        return nullptr;
    unlink(name.constData()); // its room is free again when the player ends, however that happens
    std::unique_ptr<TDownloadCache> cache(new TDownloadCache(file));
    return cache->HasRoom(size) ? std::move(cache) : nullptr; // a server may announce any size
}

TDownloadCache::~TDownloadCache() { close(file); }

bool TDownloadCache::Write(int64_t position, std::span<const char> bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = pwrite(file, bytes.data(), bytes.size(), position);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return false;
        bytes = bytes.subspan(size_t(written));
        position += written;
    }
    return true;
}

bool TDownloadCache::Read(int64_t position, std::span<std::byte> to) const
{
    while (!to.empty()) {
        const ssize_t got = pread(file, to.data(), to.size(), position);
        if (got < 0 && errno == EINTR)
            continue;
        if (got <= 0)
            return false;
        to = to.subspan(size_t(got));
        position += got;
    }
    return true;
}

bool TDownloadCache::HasRoom(int64_t size) const { return HasRoomFor(size, file); }

void TDownloadCache::Drop(int64_t from, int64_t to)
{
    fallocate(file, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, from, to - from);
}
