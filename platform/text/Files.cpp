#include "platform/text/Files.h"

#include "platform/text/Compare.h"
#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/FolderNames.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <future>
#include <memory>
#include <random>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

// The name for a system call. One with a zero inside would be cut there and mean another file: it means none.
QByteArray SystemName(const QString& name) { return name.contains(QChar(0)) ? QByteArray() : NativeName(name); }

FileEntry EntryOf(const QString& name, const struct stat& found)
{
    return { name, S_ISDIR(found.st_mode), found.st_size, found.st_mtime, found.st_dev, found.st_ino };
}

struct CloseFolder {
    void operator()(DIR* folder) const { closedir(folder); }
};
using OpenFolder = std::unique_ptr<DIR, CloseFolder>;

QString WithSlash(const QString& folder) { return folder.endsWith(u'/') ? folder : folder + u'/'; }

template <class Visit> void VisitFolder(const QString& folder, Visit visit)
{
    const OpenFolder open(opendir(SystemName(folder).constData()));
    while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
        const QByteArrayView name(entry->d_name);
        if (name != "." && name != "..")
            visit(dirfd(open.get()), *entry);
    }
}

class Descriptor {
public:
    explicit Descriptor(int number)
        : number(number)
    {
    }
    ~Descriptor() { Close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    operator int() const { return number; }
    bool Close() { return number < 0 || close(std::exchange(number, -1)) == 0; }
    int Release() { return std::exchange(number, -1); }

private:
    int number;
};

bool WriteAll(int file, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const ssize_t written = write(file, bytes.data(), size_t(bytes.size()));
        if (written < 0 && errno != EINTR)
            return false;
        bytes = bytes.sliced(std::max<ssize_t>(written, 0));
    }
    return true;
}

// A file that is a link stays one: what it points to is written.
QByteArray BehindLinks(const QByteArray& native)
{
    const std::unique_ptr<char, decltype(&std::free)> real(realpath(native.constData(), nullptr), &std::free);
    return real ? QByteArray(real.get()) : native;
}

constexpr const char* unfinished = ".tmp-"; // and a number, behind the name of the file that it is to replace

bool ReplaceFile(const QByteArray& target, QByteArrayView bytes)
{
    const qsizetype longest = target.lastIndexOf('/') + 1 + NAME_MAX - 15; // there may be no room behind the whole name
    const QByteArray temporary =
        target.first(std::min(target.size(), longest)) + unfinished + QByteArray::number(std::random_device()(), 36);
    struct stat old;
    const mode_t mode = stat(target.constData(), &old) == 0 ? old.st_mode & 07777 : 0;
    Descriptor file(open(temporary.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode ? mode : 0666));
    if (file < 0)
        return false;
    if (mode) { // whatever new files may be; some file systems have no permissions
        // Else who shares the file by its group couldn't write it, nor its owner after a start as root.
        std::ignore = fchown(file, geteuid() == 0 ? old.st_uid : uid_t(-1), old.st_gid);
        fchmod(file, mode);
    }
    if (WriteAll(file, bytes) && fsync(file) == 0 && file.Close()
        && rename(temporary.constData(), target.constData()) == 0)
        return true;
    const int error = errno;
    unlink(temporary.constData());
    errno = error;
    return false;
}

// A folder may forbid to replace a file that may be written, as where people share it and each may only delete their
// own. The room is taken first, so that a full disk leaves the old text.
bool WriteInPlace(const QByteArray& target, QByteArrayView bytes)
{
    const int refusal = errno;
    const Descriptor file(open(target.constData(), O_RDWR | O_NONBLOCK | O_CLOEXEC));
    struct stat old;
    if (file < 0 || fstat(file, &old) != 0) {
        errno = refusal;
        return false;
    }
    if (const int lack = posix_fallocate(file, 0, std::max<off_t>(bytes.size(), 1))) {
        std::ignore = ftruncate(file, old.st_size); // some file systems take what is left
        errno = lack;
        return false;
    }
    return WriteAll(file, bytes) && ftruncate(file, bytes.size()) == 0 && fsync(file) == 0;
}

} // namespace

std::optional<FileEntry> LookAt(const QString& name)
{
    struct stat found;
    if (stat(SystemName(name).constData(), &found) != 0)
        return {};
    return EntryOf(name, found);
}

bool FileExists(const QString& name)
{
    const auto entry = LookAt(name);
    return entry && !entry->IsFolder;
}

bool FolderExists(const QString& name)
{
    const auto entry = LookAt(name);
    return entry && entry->IsFolder;
}

bool IsClosed(const QString& name)
{
    QFile file;
    return !OpenFile(file, name, QIODevice::ReadOnly) && errno == EACCES;
}

std::optional<FileEntry> LookShortly(const QString& name)
{
    const auto look = std::make_shared<std::packaged_task<std::optional<FileEntry>()>>([name] { return LookAt(name); });
    auto found = look->get_future();
    std::thread([look] { (*look)(); }).detach(); // where it hangs it is left alone
    return found.wait_for(std::chrono::seconds(1)) == std::future_status::ready ? found.get() : std::nullopt;
}

// Looks no further than to the first one: a folder may be large, and many of its files be asked for.
static bool HasFiles(const QString& folder)
{
    const OpenFolder open(opendir(SystemName(folder).constData()));
    while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
        const QByteArrayView name(entry->d_name);
        if (entry->d_type != DT_DIR && name != "." && name != "..")
            return true;
    }
    return false;
}

// Desktops mount disks below these folders, and remove a disk's own folder with it. Other mount points stay, but empty:
// where the file's neighbours are, its disk is there.
static bool IsUnmounted(const QString& name)
{
    for (const QString shares : { "/gvfs/", "/kio-fuse-" }) { // each of them is a folder in there, or all are in one
        if (const qsizetype share = name.indexOf(shares); share >= 0)
            return !LookAt(name.section(u'/', 0, name.first(share + shares.size()).count(u'/')));
    }
    for (const QString place : { "/media", "/run/media", "/mnt" }) {
        if (!name.startsWith(place + u'/'))
            continue;
        QString folder = name;
        do
            folder.truncate(folder.lastIndexOf(u'/'));
        while (folder.size() > place.size() && !LookAt(folder));
        const auto last = LookAt(folder), outside = LookAt(place);
        const bool mayBeAway = !last || !outside || last->Device == outside->Device;
        return mayBeAway && !HasFiles(FolderOfFile(name));
    }
    return false;
}

bool IsOfAbsentDisk(const QString& name)
{
    if (IsUnmounted(name))
        return true;
    // Where realpath gives up, behind all links: at the file itself, or at a folder on the way to it.
    char missing[PATH_MAX] = "";
    if (realpath(SystemName(name).constData(), missing))
        return false;
    const QString place = NameFromNative(missing), file = NameInFolder(name);
    return IsUnmounted(NameInFolder(place) == file ? place : place + u'/' + file);
}

bool FolderName::IsFolder() const
{
    return Kind == Unknown ? LookShortly(Name).value_or(FileEntry()).IsFolder : Kind == Folder;
}

std::vector<FolderName> NamesIn(const QString& folder)
{
    std::vector<FolderName> names;
    const QString start = WithSlash(folder);
    VisitFolder(folder, [&](int, const dirent& entry) {
        const bool isKnown = entry.d_type != DT_UNKNOWN && entry.d_type != DT_LNK;
        const auto kind = entry.d_type == DT_DIR ? FolderName::Folder : FolderName::File;
        names.push_back({ start + NameFromNative(entry.d_name), isKnown ? kind : FolderName::Unknown });
    });
    std::ranges::sort(names, [&](const FolderName& first, const FolderName& second) {
        const int order =
            CompareNatural(QStringView(first.Name).sliced(start.size()), QStringView(second.Name).sliced(start.size()));
        return order != 0 ? order < 0 : first.Name < second.Name;
    });
    return names;
}

QStringList NamesBeyondAscii(const QString& folder)
{
    QStringList names;
    VisitFolder(folder, [&](int, const dirent& entry) {
        if (const QByteArrayView name(entry.d_name); std::ranges::any_of(name, [](char c) { return uchar(c) > 0x7F; }))
            names += NameFromNative(name);
    });
    return names;
}

std::vector<FileEntry> ListFolder(const QString& folder)
{
    std::vector<FileEntry> entries;
    for (const FolderName& entry : NamesIn(folder)) // a link that leads nowhere is listed too, as an empty file
        entries.push_back(LookAt(entry.Name).value_or(FileEntry { entry.Name }));
    return entries;
}

QString FindIgnoringCase(const QString& name)
{
    if (name.isEmpty() || LookAt(name))
        return name;
    QString path = name;
    while (path.size() > 1 && path.endsWith(u'/'))
        path.chop(1);
    const QString wanted = FoldedName(NameInFolder(path));
    const QString parent = FolderOfFile(path);
    const QString folder = parent == path ? QString() : FindIgnoringCase(parent);
    if (folder.isEmpty() || wanted.isEmpty())
        return {};
    QString best; // of several the first, whatever order the file system lists them in
    VisitFolder(folder, [&](int, const dirent& entry) {
        const QString found = NameFromNative(entry.d_name);
        if (FoldedName(found) == wanted && (best.isEmpty() || found < best))
            best = found;
    });
    return best.isEmpty() ? QString() : WithSlash(folder) + best;
}

// Anybody may have put a pipe beside a film. One that nobody writes into is empty.
static bool OpenFileOrPipe(QFile& file, const QString& name, QIODevice::OpenMode mode)
{
    const bool reads = mode & QIODevice::ReadOnly;
    const bool writes = mode & (QIODevice::WriteOnly | QIODevice::Append);
    int flags = O_CLOEXEC | (reads && writes ? O_RDWR : writes ? O_WRONLY : O_RDONLY);
    if (writes && !(mode & QIODevice::ExistingOnly))
        flags |= O_CREAT;
    if (mode & QIODevice::NewOnly)
        flags |= O_CREAT | O_EXCL;
    if (mode & QIODevice::Append)
        flags |= O_APPEND;
    // As QFile has it: only writing, and nothing said about what is there, means starting anew.
    if ((mode & QIODevice::Truncate)
        || (writes && !reads && !(mode & (QIODevice::Append | QIODevice::NewOnly | QIODevice::ExistingOnly))))
        flags |= O_TRUNC;

    struct stat found;
    const bool isPipe = reads && stat(SystemName(name).constData(), &found) == 0 && S_ISFIFO(found.st_mode);
    Descriptor opened(open(SystemName(name).constData(), isPipe ? flags | O_NONBLOCK : flags, 0666));
    if (opened < 0 || fstat(opened, &found) != 0 || (isPipe && fcntl(opened, F_SETFL, flags) != 0))
        return false;
    if (S_ISDIR(found.st_mode)) {
        errno = EISDIR;
        return false;
    }
    file.setFileName(name);
    const auto plain = mode & (QIODevice::ReadWrite | QIODevice::Append | QIODevice::Text | QIODevice::Unbuffered);
    if (!file.open(opened, plain, QFile::AutoCloseHandle))
        return false;
    opened.Release();
    return true;
}

// Nobody looks into a pipe for tags or lyrics: that would take the film's bytes, or wait for a writer who has gone.
bool OpenFile(QFile& file, const QString& name, QIODevice::OpenMode mode)
{
    struct stat found;
    if (mode & QIODevice::ReadOnly && stat(SystemName(name).constData(), &found) == 0 && S_ISFIFO(found.st_mode)) {
        errno = ESPIPE;
        return false;
    }
    return OpenFileOrPipe(file, name, mode);
}

std::optional<QByteArray> ReadFile(const QString& name, int64_t atMost)
{
    QFile file;
    if (!OpenFileOrPipe(file, name, QIODevice::ReadOnly | QIODevice::Unbuffered))
        return {};
    if (file.size() > atMost) {
        errno = EFBIG;
        return {};
    }
    QByteArray bytes = file.read(file.size());
    constexpr qint64 step = 1 << 16; // a file may have grown, and some don't know their size
    for (QByteArray more = file.read(step); !more.isEmpty() && bytes.size() <= atMost; more = file.read(step))
        bytes += more;
    if (bytes.size() > atMost)
        errno = EFBIG;
    if (file.error() != QFileDevice::NoError || bytes.size() > atMost)
        return {};
    return bytes;
}

bool WriteFile(const QString& name, QByteArrayView bytes, QString* error)
{
    const QByteArray target = BehindLinks(SystemName(name));
    if (ReplaceFile(target, bytes) || ((errno == EACCES || errno == EPERM) && WriteInPlace(target, bytes)))
        return true;
    if (error)
        *error = name + ": " + qt_error_string(errno);
    return false;
}

void RemoveUnfinished(const QString& name)
{
    const QByteArray target = BehindLinks(SystemName(name));
    const qsizetype start = target.lastIndexOf('/') + 1;
    const QByteArray left = target.sliced(start) + unfinished;
    VisitFolder(NameFromNative(target.first(start)), [&](int parent, const dirent& entry) {
        if (QByteArrayView(entry.d_name).startsWith(left))
            unlinkat(parent, entry.d_name, 0);
    });
}

bool RemoveFile(const QString& name) { return unlink(SystemName(name).constData()) == 0; }

bool RenameFile(const QString& from, const QString& to)
{
    const QByteArray source = SystemName(from), target = SystemName(to);
    if (renameat2(AT_FDCWD, source.constData(), AT_FDCWD, target.constData(), RENAME_NOREPLACE) == 0)
        return true;
    const int error = errno;
    const auto old = LookAt(from), there = LookAt(to);
    // Another spelling of the same name on a disk that ignores case, or a file system that can't promise.
    const bool same = old && there && old->Device == there->Device && old->Identity == there->Identity;
    if (same || (error == EINVAL && !there))
        return rename(source.constData(), target.constData()) == 0;
    errno = error;
    return false;
}

bool MakeFolders(const QString& folder)
{
    if (FolderExists(folder))
        return true;
    QString path = folder;
    while (path.size() > 1 && path.endsWith(u'/'))
        path.chop(1);
    const QString parent = FolderOfFile(path);
    if (parent == path || path.isEmpty() || (!parent.isEmpty() && !MakeFolders(parent)))
        return false;
    const mode_t mode = IsOfHome(path) ? 0700 : 0777;
    if (mkdir(SystemName(path).constData(), mode) != 0)
        return errno == EEXIST && FolderExists(path);
    // Who starts the player as root in their own home, by "sudo -E", needs the folders later too.
    struct stat above;
    if (geteuid() == 0 && stat(SystemName(parent).constData(), &above) == 0)
        std::ignore = lchown(SystemName(path).constData(), above.st_uid, gid_t(-1));
    return true;
}
