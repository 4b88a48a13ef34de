#include "filterbase/PlugInModule.h"

#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <dlfcn.h>
#include <mutex>
#include <unistd.h>

namespace {

constexpr TMessage missingExport { "PlugInNoExportMsg", "\"%s\" 함수가 없습니다." };

constexpr QLatin1StringView noteBeginning("PlugInOnTrial.");

QString CrashListFile() { return UserFolder() + "CrashedPlugIns.txt"; }

// A file by its place and its age, so that a newer one gets another chance.
QByteArray LineFor(const QString& fileName)
{
    const auto file = LookAt(fileName);
    return NativeName(fileName) + '\t' + QByteArray::number(qlonglong(file ? file->Modified : 0));
}

class TProblems {
public:
    std::vector<TPlugInProblem> All()
    {
        const std::lock_guard hold(lock);
        return problems;
    }

    void Add(const QString& fileName, const QString& why, bool hasCrashed = false)
    {
        const std::lock_guard hold(lock);
        std::erase_if(problems, [&](const TPlugInProblem& known) { return known.FileName == fileName; });
        problems.push_back({ fileName, why, hasCrashed });
    }

    bool IsLeftOut(const QString& fileName)
    {
        const std::lock_guard hold(lock);
        return Crashed().contains(LineFor(fileName));
    }

    void Forget(const QString& fileName)
    {
        const std::lock_guard hold(lock);
        std::erase_if(problems, [&](const TPlugInProblem& known) { return known.FileName == fileName; });
        QByteArrayList& lines = Crashed();
        if (lines.removeAll(LineFor(fileName)) > 0)
            WriteFile(CrashListFile(), lines.join('\n'));
    }

private:
    // With what died since the list was written: notes of programs that are no more.
    QByteArrayList& Crashed()
    {
        if (crashed)
            return *crashed;
        crashed = ReadFile(CrashListFile()).value_or(QByteArray()).split('\n');
        crashed->removeAll({});
        bool hasGrown = false;
        for (const FileEntry& entry : ListFolder(UserFolder())) {
            const QString name = NameInFolder(entry.Name);
            if (!name.startsWith(noteBeginning))
                continue;
            const int process = name.section(u'.', 1, 1).toInt();
            if (process > 0 && kill(process, 0) == 0)
                continue;
            if (const QByteArray line = ReadFile(entry.Name).value_or(QByteArray());
                !line.isEmpty() && !crashed->contains(line)) {
                crashed->append(line);
                hasGrown = true;
            }
            RemoveFile(entry.Name);
        }
        if (hasGrown)
            WriteFile(CrashListFile(), crashed->join('\n'));
        return *crashed;
    }

    std::mutex lock; // guards what follows
    std::vector<TPlugInProblem> problems;
    std::optional<QByteArrayList> crashed; // lines of files; none: not read yet
};

TProblems& Problems()
{
    static TProblems problems;
    return problems;
}

} // namespace

QStringList FindPlugIns(const QString& folder, QStringView beginning)
{
    QStringList found;
    if (folder.isEmpty())
        return found;
    for (const FileEntry& entry : ListFolder(folder)) {
        if (!entry.IsFolder && MatchesPattern(NameInFolder(entry.Name), beginning.toString() + "*.so"))
            found.append(entry.Name);
    }
    return found;
}

TCodecModule LoadPlugIn(const QString& fileName)
{
    if (Problems().IsLeftOut(fileName)) {
        Problems().Add(fileName, {}, true);
        return {};
    }
    const TPlugInTrial trial(fileName);
    const TCodecModule module = LoadLibraryFromAppFolder(fileName);
    if (!module) {
        const char* why = dlerror();
        Problems().Add(
            fileName, QString::fromLocal8Bit(why ? why : "").remove(fileName + ": ")); // it is told beside it
    }
    return module;
}

std::shared_ptr<void> LibraryOf(void* function)
{
    Dl_info about {};
    if (!function || !dladdr(function, &about))
        return nullptr;
    void* const library = dlopen(about.dli_fname, RTLD_LAZY | RTLD_NOLOAD);
    return library ? std::shared_ptr<void>(library, [](void* loaded) { dlclose(loaded); }) : nullptr;
}

TPlugInTrial::TPlugInTrial(const QString& fileName)
{
    static std::atomic<int> count;
    note = UserFolder() + noteBeginning + QString::number(getpid()) + u'.' + QString::number(++count);
    QFile file;
    if (OpenFile(file, note, QIODevice::WriteOnly))
        file.write(LineFor(fileName));
}

TPlugInTrial::~TPlugInTrial() { RemoveFile(note); }

std::vector<TPlugInProblem> PlugInProblems() { return Problems().All(); }

void NotePlugInProblem(const QString& fileName, const QString& why) { Problems().Add(fileName, why); }

void NoteMissingExport(const QString& fileName, const char* name)
{
    NotePlugInProblem(fileName, missingExport.With(name));
}

void TryPlugInAgain(const QString& fileName) { Problems().Forget(fileName); }
