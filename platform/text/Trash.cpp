#include "platform/text/Trash.h"

#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QDateTime>

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct Trash {
    QString folder;
    QString top = {};  // paths are noted from here on; empty: whole
    QString path = {}; // of the file that goes there
};

bool IsOn(const QString& name, dev_t device)
{
    const auto entry = LookAt(name);
    return entry && entry->Device == device;
}

// Nobody else may be able to read what is thrown away, or to lead it elsewhere.
bool MakeOwnFolder(const QString& name)
{
    const QByteArray native = NativeName(name);
    mkdir(native.constData(), 0700);
    struct stat found;
    return lstat(native.constData(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_uid == getuid();
}

bool Prepare(const QString& trash)
{
    return MakeOwnFolder(trash) && MakeOwnFolder(trash + "/files") && MakeOwnFolder(trash + "/info");
}

std::optional<Trash> FindTrash(QString folder, dev_t device)
{
    const QString data = DataHome(), home = data + "Trash";
    if (MakeFolders(data) && (FolderExists(home) || MakeOwnFolder(home)) && IsOn(home, device))
        return Prepare(home + "/.") ? std::optional(Trash { home }) : std::nullopt; // it may be a link

    while (folder != u"/" && IsOn(FolderOfFile(folder.chopped(1)), device))
        folder = FolderOfFile(folder.chopped(1));
    const QString user = QString::number(getuid()), shared = folder + ".Trash";
    struct stat found;
    const bool isShared =
        lstat(NativeName(shared).constData(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_mode & S_ISVTX;
    if (isShared && Prepare(shared + u'/' + user))
        return Trash { shared + u'/' + user, folder };
    if (Prepare(shared + u'-' + user))
        return Trash { shared + u'-' + user, folder };
    return {};
}

// With room for a number and the note's extension.
QString NameInTrash(const QString& name, int attempt)
{
    constexpr int longest = 230; // bytes
    QString stem = WithExtension(name, u"");
    const QString ending = (attempt > 1 ? u'.' + QString::number(attempt) : QString()) + ExtensionOfFile(name).left(16);
    while (NativeName(QString(stem + ending)).size() > longest)
        stem.chop(stem.back().isLowSurrogate() ? 2 : 1);
    return stem + ending;
}

std::optional<Trash> TrashFor(const QString& name)
{
    const std::unique_ptr<char, decltype(&std::free)> real(
        realpath(NativeName(FolderOfFile(name)).constData(), nullptr), &std::free);
    struct stat parent;
    if (!real || stat(real.get(), &parent) != 0)
        return {};
    QString folder = NameFromNative(real.get());
    if (!folder.endsWith(u'/'))
        folder += u'/';
    std::optional<Trash> trash = FindTrash(folder, parent.st_dev);
    if (trash)
        trash->path = folder + NameInFolder(name);
    else
        errno = ENOTSUP;
    return trash;
}

} // namespace

bool HasRecycleBin(const QString& name)
{
    const std::optional<Trash> trash = TrashFor(name);
    if (!trash)
        return false;
    const QString note = trash->folder + "/info/.room";
    QFile file; // not WriteFile, which waits for the disk: hundreds may be asked for at once
    const bool hasRoom = OpenFile(file, note, QIODevice::WriteOnly | QIODevice::Unbuffered) && file.write("?") == 1;
    RemoveFile(note);
    return hasRoom;
}

bool SendToRecycleBin(const QString& name)
{
    const std::optional<Trash> trash = TrashFor(name);
    if (!trash)
        return false;
    const QString& path = trash->path;
    const QByteArray note = "[Trash Info]\nPath=" + NativeName(path.sliced(trash->top.size())).toPercentEncoding("/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString(u"yyyy-MM-ddThh:mm:ss").toLatin1() + '\n';
    for (int attempt = 1;; attempt++) { // the note comes first, and holds the name against other programs
        const QString chosen = NameInTrash(NameInFolder(name), attempt);
        const QString noteName = trash->folder + "/info/" + chosen + ".trashinfo";
        if (QFile file; OpenFile(file, noteName, QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered)) {
            if (file.write(note) == note.size() && RenameFile(path, trash->folder + "/files/" + chosen))
                return true;
            const int error = errno;
            RemoveFile(noteName);
            file.close();
            errno = error;
        }
        if (errno != EEXIST)
            return false;
    }
}
