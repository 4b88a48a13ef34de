#include "sources/network/DownloadCache.h"

#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>

namespace {

constexpr int mostFiles = 100;
constexpr int64_t leftForOthers = 64 << 20;

QString CacheFolder() { return (IsPortable() ? UserFolder() : CacheHome() + "vantorel/") + "Temp/"; }

// Of this user only, never through a link, and locked. -1: another has it.
int OpenLocked(const QString& name)
{
    const int file = open(NativeName(name).constData(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, S_IRUSR | S_IWUSR);
    struct stat about { };
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0 && fstat(file, &about) == 0 && S_ISREG(about.st_mode)
        && about.st_uid == geteuid() && about.st_nlink == 1 && fchmod(file, S_IRUSR | S_IWUSR) == 0)
        return file;
    if (file >= 0)
        close(file);
    return -1;
}

bool MakeRoom(int file, int64_t size)
{
    struct statvfs disk { };
    if (ftruncate(file, 0) < 0 || fstatvfs(file, &disk) < 0
        || int64_t(disk.f_bavail) * int64_t(disk.f_frsize) < size + leftForOthers)
        return false;
    return fallocate(file, 0, 0, size) == 0 || (errno == EOPNOTSUPP && ftruncate(file, size) == 0);
}

} // namespace

std::unique_ptr<TDownloadCache> TDownloadCache::Create(int64_t size)
{
    const QString folder = CacheFolder();
    if (!MakeFolders(folder))
        return nullptr;
    for (int i = 0; i < mostFiles; i++) {
        const QString name = folder + "__TempData__" + QString::number(i);
        const int file = OpenLocked(name);
        if (file < 0)
            continue;
        std::unique_ptr<TDownloadCache> cache(new TDownloadCache(name, file));
        return MakeRoom(file, size) ? std::move(cache) : nullptr;
    }
    return nullptr;
}

TDownloadCache::~TDownloadCache()
{
    (void)!ftruncate(file, 0);
    close(file);
}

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
