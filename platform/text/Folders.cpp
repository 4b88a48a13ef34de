// The folders of the player.
#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QDir>
#include <QHash>
#include <QStandardPaths>

#include <algorithm>
#include <array>
#include <climits>
#include <mutex>
#include <sys/statvfs.h>
#include <unistd.h>

namespace {

std::mutex foldersLock;
QString program, user, documents; // guarded by foldersLock, as the next; empty: not looked up yet
std::optional<QString> shared;    // as SharedFolder has it
std::optional<bool> portable;

// The variable counts only as a whole path.
QString HomeFolder(const char* variable, const char* standard)
{
    const QByteArray named = qgetenv(variable);
    return NameFromNative(named.startsWith('/') ? named : qgetenv("HOME") + standard) + u'/';
}

// "../" would lead out of the player's folders.
bool StaysInside(const QString& relativeName) { return !relativeName.split(u'/').contains(u".."); }

} // namespace

QString ConfigHome() { return HomeFolder("XDG_CONFIG_HOME", "/.config"); }

QString DataHome() { return HomeFolder("XDG_DATA_HOME", "/.local/share"); }

QString CacheHome() { return HomeFolder("XDG_CACHE_HOME", "/.cache"); }

QString DocumentsHome()
{
    std::lock_guard hold(foldersLock);
    if (documents.isEmpty())
        documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + u'/';
    return documents;
}

bool IsOfHome(const QString& folder)
{
    const QString whole = folder.endsWith(u'/') ? folder : folder + u'/';
    return std::ranges::any_of(std::array { ConfigHome(), DataHome(), CacheHome() },
        [&](const QString& home) { return whole.startsWith(home) || home.startsWith(whole); });
}

bool HasRoomFor(int64_t bytes, int file)
{
    constexpr int64_t mostLeft = 1 << 30;
    struct statvfs disk { };
    if (fstatvfs(file, &disk) < 0)
        return false;
    const auto block = int64_t(disk.f_frsize);
    const int64_t left = std::min(int64_t(disk.f_blocks) * block / 10, mostLeft);
    return bytes <= int64_t(disk.f_bavail) * block - left;
}

QString ProgramFile()
{
    constexpr QStringView replaced = u" (deleted)"; // by a newer one, while this one runs
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    const QString name = NameFromNative(QByteArrayView(path, std::max<ssize_t>(length, 0)));
    return name.endsWith(replaced) ? name.chopped(replaced.size()) : name;
}

QString ProgramFolder()
{
    std::lock_guard hold(foldersLock);
    if (program.isEmpty())
        program = FolderOfFile(ProgramFile());
    return program;
}

QString SharedFolder()
{
    const QString folder = ProgramFolder();
    std::lock_guard hold(foldersLock);
    for (const char* place : { "../../share/", "../../../share/" }) { // beside "lib/", or deeper in it
        const QString found = QDir::cleanPath(folder + place) + u'/';
        if (!shared && FolderExists(found + "vantorel"))
            shared = found;
    }
    return *(shared = shared.value_or(QString()));
}

QString ShippedFolder()
{
    const QString folder = SharedFolder();
    return folder.isEmpty() ? ProgramFolder() + "data/" : folder + "vantorel/";
}

bool IsPortable()
{
    const QString folder = ProgramFolder();
    std::lock_guard hold(foldersLock);
    if (!portable)
        portable = FileExists(folder + "VTLCfg.ini");
    return *portable;
}

void SetPortable(bool value)
{
    std::lock_guard hold(foldersLock);
    portable = value;
}

QString UserFolder()
{
    if (IsPortable())
        return ProgramFolder();
    std::lock_guard hold(foldersLock);
    if (user.isEmpty())
        user = ConfigHome() + "vantorel/";
    return user;
}

void SetFoldersForTests(const QString& programFolder, const QString& userFolder)
{
    const auto withSlash = [](const QString& name) { return name.endsWith(u'/') ? name : name + u'/'; };
    std::lock_guard hold(foldersLock);
    program = withSlash(programFolder);
    user = withSlash(userFolder);
    documents.clear();
    shared.reset();
    portable.reset();
}

QString FindShipped(const QString& relativeName)
{
    if (!StaysInside(relativeName))
        return {};
    for (const QString& folder : { UserFolder(), ShippedFolder() }) {
        if (const QString found = FindIgnoringCase(folder + relativeName); !found.isEmpty())
            return found;
    }
    return {};
}

std::vector<FileEntry> ListShipped(const QString& relativeFolder)
{
    std::vector<FileEntry> entries;
    if (!StaysInside(relativeFolder))
        return entries;
    QHash<QString, bool> known;
    for (const QString& folder : { UserFolder(), ShippedFolder() }) {
        const QString found = FindIgnoringCase(folder + relativeFolder);
        if (found.isEmpty())
            continue;
        for (FileEntry& entry : ListFolder(found)) {
            bool& there = known[FoldedName(NameInFolder(entry.Name))];
            if (!std::exchange(there, true))
                entries.push_back(std::move(entry));
        }
    }
    return entries;
}
