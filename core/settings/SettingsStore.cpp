/*
 * Keeps the settings in memory for all threads and writes changes to the file in the background,
 * merged with what other windows have written there. A change takes effect in `file` at once and
 * is queued in `changes`; the writer thread lets a bunch gather and calls Flush. Flush reads the
 * file anew under a lock on its folder, repeats the queued changes on it and saves it. If another
 * window had written, the result replaces `file`, while `believed` keeps the values this window
 * still goes by. The slow work is done without `lock`, so readers don't wait for the disk.
 */
#include "core/settings/SettingsStore.h"

#include "core/settings/Option.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// Changes come in bunches: a moved slider, a closed window. One writing serves them all.
constexpr auto bunch = 400ms;
// Failed changes stay queued, so without this pause the writer would try again after each bunch.
constexpr auto pauseAfterFailure = 10s;

// Among all running programs, for the folder that the file lies in. A file system without locks, or a stopped
// program that holds one, must not keep the settings from being written.
class TFolderLock {
public:
    // Waits for 200 times 10 ms at most, about two seconds, then goes on without the lock. Any
    // error but a lock held elsewhere ends the waiting at once, also that of a folder that
    // couldn't be opened.
    explicit TFolderLock(const QString& folder)
        : descriptor(open(NativeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    {
        for (int i = 0; i < 200 && flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; i++)
            std::this_thread::sleep_for(10ms);
    }
    ~TFolderLock()
    {
        // Closing the descriptor gives up the lock.
        if (descriptor >= 0)
            close(descriptor);
    }
    TFolderLock(const TFolderLock&) = delete;
    TFolderLock& operator=(const TFolderLock&) = delete;

private:
    const int descriptor;
};

QString AreaOf(const QString& profile)
{
    return profile.isEmpty() || profile == u"_*_" ? QString("OptionArea") : "OptionList\\" + profile;
}

// Answers the name of the copy.
QString CopyBeside(const QString& fileName, QString* error)
{
    const auto bytes = ReadFile(fileName);
    if (!bytes) {
        *error = fileName + ": " + qt_error_string(errno);
        return {};
    }
    // Earlier copies are kept: after ".damaged" come ".damaged2" and ".damaged3". The name is
    // returned even if the writing fails, so the caller has to go by the error.
    QString copy = fileName + ".damaged";
    for (int i = 2; FileExists(copy); i++)
        copy = fileName + ".damaged" + QString::number(i);
    WriteFile(copy, *bytes, error);
    return copy;
}

} // namespace

// The option groups get the store before its lock and file are constructed, so their constructor
// may keep the reference but not read settings.
TSettingsStore::TSettingsStore(const QString& fileName, TTell onError, TTell onDamage)
    : fileName(fileName)
    , onError(std::move(onError))
    , onDamage(std::move(onDamage))
    , options(std::make_unique<TOptionGroups>(*this))
    , file(fileName)
    , writer([this](std::stop_token stop) { KeepWriting(stop); })
{
}

TSettingsStore::~TSettingsStore()
{
    // The writer can stop with changes still queued. Once it has ended, the last Flush writes them
    // on this thread.
    writer.request_stop();
    writer.join();
    Flush();
}

TSettingsKey TSettingsStore::Open(const QString& path) { return TSettingsKey(*this, path); }

TSettingsKey TSettingsStore::OpenRoot()
{
    std::lock_guard hold(lock);
    return TSettingsKey(*this, registryKey);
}

TSettingsKey TSettingsStore::OpenIdentity()
{
    std::lock_guard hold(lock);
    return TSettingsKey(*this, registryKey + identfyKey);
}

TSettingsKey TSettingsStore::OpenArea()
{
    // The lock guards the names against SetIdentity and SelectProfile. The key gets a path of its
    // own, such as "\Software\Vantorel\VTL2.0\OptionArea", so a later choice of profile doesn't
    // redirect it.
    std::lock_guard hold(lock);
    return TSettingsKey(*this, registryKey + identfyKey + '\\' + area);
}

void TSettingsStore::SetIdentity(const QString& newRegistryKey, const QString& newIdentfyKey)
{
    std::lock_guard hold(lock);
    registryKey = newRegistryKey;
    identfyKey = newIdentfyKey;
}

void TSettingsStore::SelectProfile(const QString& name)
{
    std::lock_guard hold(lock);
    area = AreaOf(name);
}

bool TSettingsStore::Flush()
{
    // The writer and a caller may flush at the same time. One after the other, they can't put
    // older changes on top of newer ones.
    std::lock_guard alone(writing);
    std::vector<TChange> taken;
    {
        std::lock_guard hold(lock);
        // What is changed from here on gathers in the emptied list for the next writing.
        taken.swap(changes);
    }
    if (taken.empty())
        return true;

    // The folder has to be there first, because the lock opens it.
    const QString folder = FolderOfFile(fileName);
    const QString noFolder = MakeFolders(folder) ? QString() : fileName + ": " + qt_error_string(errno);
    const TFolderLock amongPrograms(folder);
    if (!std::exchange(hasCleanedUp, true))
        RemoveUnfinished(fileName); // the lock says that no other window is at it
    const bool hasNews = LookAt(fileName) != lastWritten;
    TSettingsFile fresh(fileName);
    const bool isDamaged = hasNews && fresh.DropDamage();
    for (const TChange& change : taken)
        change.ApplyTo(fresh);
    QString error = noFolder.isEmpty() ? fresh.Problem() : noFolder;
    // The copy is made before Save replaces the damaged content, and if it fails, nothing is
    // saved.
    const QString copy = error.isEmpty() && isDamaged ? CopyBeside(fileName, &error) : QString();
    const bool written = error.isEmpty() && fresh.Save(&error);
    if (written && !copy.isEmpty() && onDamage)
        onDamage(copy);
    // Told once for a row of failures; a success arms it again. `writing` is still held, so the
    // callback mustn't call Flush.
    if (!written && !std::exchange(reported, true) && onError)
        onError(error);

    std::lock_guard hold(lock);
    if (!written) {
        // The older changes go in front, so that the latest one to a value still wins when they
        // are repeated.
        changes.insert(changes.begin(), taken.begin(), taken.end());
        changed.notify_all(); // the writer may have seen none meanwhile
        return false;
    }
    reported = false;
    // Taken while the folder is still locked, so that another window's writing isn't mistaken for
    // this one.
    lastWritten = LookAt(fileName);
    if (hasNews)
        Adopt(std::move(fresh));
    return true;
}

// What another window changed is news for the readers here, not for what they know already.
void TSettingsStore::Adopt(TSettingsFile fresh)
{
    // `fresh` has the changes just written; these are the ones queued since.
    for (const TChange& change : changes)
        change.ApplyTo(fresh);
    for (const QString& key : file.Keys()) {
        QStringList names = file.ValueNames(key);
        names += QString();
        for (const QString& name : names) {
            const auto old = file.Read(key, name);
            // A belief that is already there stays, as this window hasn't read the value since.
            if (old && fresh.Read(key, name) != old && believed.ReadString(key, name).isEmpty())
                believed.WriteString(key, name, *old);
        }
    }
    file = std::move(fresh);
}

void TSettingsStore::KeepWriting(std::stop_token stop)
{
    std::unique_lock hold(lock);
    while (changed.wait(hold, stop, [this] { return !changes.empty(); }) && !stop.stop_requested()) {
        // The condition is never true, so further changes don't cut the wait short; a stop does.
        changed.wait_for(hold, stop, bunch, [] { return false; });
        // Flush takes `writing` and then `lock`, so holding `lock` here would block it.
        hold.unlock();
        const bool written = Flush();
        hold.lock();
        if (!written)
            changed.wait_for(hold, stop, pauseAfterFailure, [] { return false; });
    }
}

std::optional<QString> TSettingsStore::Read(const QString& key, const QString& name, const QString& standard)
{
    std::lock_guard hold(lock);
    const auto entry = file.Read(key, name);
    // A standard in use is remembered like a value read. In the other case the reader now learns
    // what the file says, and an old belief is emptied.
    if (!entry && !standard.isEmpty())
        believed.WriteString(key, name, standard);
    else if (believed.ValueExists(key, name))
        believed.WriteString(key, name, {});
    return entry;
}

void TSettingsStore::Write(const QString& key, const QString& name, const QString& entry)
{
    std::lock_guard hold(lock);
    const auto old = file.Read(key, name);
    const QString known = believed.ReadString(key, name);
    // Say this window read 1 and another has since written 2. Writing 1 again is no news and
    // leaves the 2; writing 3 replaces it. Writing a standard that the file lacks only fills the
    // gap.
    const bool isNews = known.isEmpty() ? old != entry : known != entry;
    if (isNews)
        Change({ TChange::Write, key, name, entry });
    else if (!old)
        Change({ TChange::WriteIfMissing, key, name, entry });
}

// The caller holds `lock`. Once this window has changed a value, its belief and the file agree, so
// the belief is emptied.
void TSettingsStore::Change(const TChange& change)
{
    change.ApplyTo(file);
    if (believed.ValueExists(change.Key, change.Name))
        believed.WriteString(change.Key, change.Name, {});
    changes.push_back(change);
    if (changes.size() == 1) // the writer is awake for the others
        changed.notify_all();
}

void TSettingsStore::TChange::ApplyTo(TSettingsFile& file) const
{
    switch (Kind) {
    case Write:
        file.Write(Key, Name, Entry);
        break;
    case WriteIfMissing:
        // Decided anew in Flush on the file as it is then, so a value that another window has
        // added meanwhile is kept.
        if (!file.Read(Key, Name))
            file.Write(Key, Name, Entry);
        break;
    case DeleteValue:
        file.Delete(Key, Name);
        break;
    case DeleteKey:
        file.DeleteKey(Key);
        break;
    }
}

QString FindSettingsFile(const QString& registryKey, const QString& identfyKey)
{
    const QString beside = ProgramFolder() + "VTLCfg.ini";
    bool portable = FileExists(beside);
    if (portable) {
        const TSettingsFile file(beside);
        const QString identity = registryKey + identfyKey;
        // mid(4) takes off the tag. Without a chosen profile the name is empty, and AreaOf answers
        // "OptionArea".
        const QString profile = file.Read(identity, "SelOptionName").value_or(QString()).mid(4);
        const auto useIni = file.Read(identity + '\\' + AreaOf(profile), "ConfigUseIni");
        // A missing entry counts as yes; "int:0" turns the file beside the program down.
        portable = !useIni || useIni->mid(4).toInt() != 0;
    }
    // Must come before UserFolder, whose answer depends on it.
    SetPortable(portable);
    return UserFolder() + "VTLCfg.ini";
}
