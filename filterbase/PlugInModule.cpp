#include "filterbase/PlugInModule.h"

#include "core/texts/SharedTexts.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"

#include <algorithm>
#include <dlfcn.h>
#include <mutex>
#include <sys/file.h>
#include <unistd.h>

namespace {

constexpr TMessage missingExport { "PlugInNoExportMsg", "\"%s\" 함수가 없습니다." };
constexpr TMessage otherVersion { "PlugInOtherVersionMsg", "이 프로그램이 모르는 버전입니다(%s)." };
constexpr TMessage noModules { "PlugInNoModulesMsg", "모듈이 하나도 없습니다." };
constexpr TMessage otherSystem { "PlugInOtherSystemMsg", "다른 운영 체제용 파일입니다." };
constexpr TMessage unknownName { "PlugInNameMsg", "파일 이름이 %s 가운데 하나로 시작해야 합니다." };
constexpr QLatin1StringView beginnings("dsp_, in_, enc_, vis_, gen_, FLT_, DI_");

constexpr TMessage hasCrashed { "PlugInCrashedMsg", "여기서 프로그램이 비정상 종료되어 더는 불러오지 않습니다." };

constexpr QLatin1StringView noteBeginning("PlugInOnTrial.");

QString CrashListFile() { return UserFolder() + "CrashedPlugIns.txt"; }

// A file by its place and its age, so that a newer one gets another chance.
QByteArray LineFor(const QString& fileName)
{
    const auto file = LookAt(fileName);
    return NativeName(fileName) + '\t' + QByteArray::number(qlonglong(file ? file->Modified : 0));
}

// The lock goes with the program, however that ends.
bool Lock(QFile& note) { return flock(note.handle(), LOCK_EX | LOCK_NB) == 0; }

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

    QStringList TakeNewCrashes()
    {
        const std::lock_guard hold(lock);
        Crashed();
        return std::exchange(newCrashes, {});
    }

    void Forget(const QString& fileName)
    {
        const std::lock_guard hold(lock);
        std::erase_if(problems, [&](const TPlugInProblem& known) { return known.FileName == fileName; });
        QByteArrayList lines = Crashed();
        if (lines.removeAll(LineFor(fileName)) > 0)
            WriteFile(CrashListFile(), lines.join('\n'));
    }

private:
    // Lines of files, with what died since they were written: notes of programs that are no more.
    QByteArrayList Crashed()
    {
        QByteArrayList lines = ReadFile(CrashListFile()).value_or(QByteArray()).split('\n');
        lines.removeAll({});
        const qsizetype known = lines.size();
        for (const FileEntry& entry : ListFolder(UserFolder())) {
            QFile note;
            if (!NameInFolder(entry.Name).startsWith(noteBeginning) || !OpenFile(note, entry.Name, QIODevice::ReadOnly)
                || !Lock(note)) // whoever wrote it still runs
                continue;
            if (const QByteArray line = note.readAll(); !line.isEmpty() && !lines.contains(line)) {
                lines += line;
                newCrashes += NameFromNative(line.left(line.lastIndexOf('\t')));
            }
            RemoveFile(entry.Name);
        }
        if (lines.size() > known)
            WriteFile(CrashListFile(), lines.join('\n'));
        return lines;
    }

    std::mutex lock; // guards what follows
    std::vector<TPlugInProblem> problems;
    QStringList newCrashes;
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

std::vector<TPlugInProblem> FindMisplacedFiles(const QString& folder)
{
    const QString known = QString(beginnings).replace(", ", "*;") + u'*';
    std::vector<TPlugInProblem> found;
    for (const FileEntry& entry : folder.isEmpty() ? std::vector<FileEntry>() : ListFolder(folder)) {
        const QString name = NameInFolder(entry.Name);
        if (!entry.IsFolder && MatchesMask(name, u"*.dll"))
            found.push_back({ entry.Name, otherSystem });
        else if (!entry.IsFolder && MatchesMask(name, u"*.so") && !MatchesMask(name, known))
            found.push_back({ entry.Name, unknownName.With(QString(beginnings)) });
    }
    return found;
}

bool IsLeftOut(const QString& fileName) { return Problems().IsLeftOut(fileName); }

TCodecModule LoadPlugIn(const QString& fileName)
{
    if (IsLeftOut(fileName)) {
        Problems().Add(fileName, hasCrashed, true);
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

std::shared_ptr<void> LibraryOf(const void* function)
{
    Dl_info about {};
    if (!function || !dladdr(function, &about))
        return nullptr;
    void* const library = dlopen(about.dli_fname, RTLD_LAZY | RTLD_NOLOAD);
    return library ? std::shared_ptr<void>(library, [](void* loaded) { dlclose(loaded); }) : nullptr;
}

QString FileOf(const void* function)
{
    Dl_info about {};
    return function && dladdr(function, &about) ? NameFromNative(about.dli_fname) : QString();
}

void KeepLoaded(const TCodecModule& module)
{
    static std::mutex lock;
    static auto& kept = *new std::vector<TCodecModule>; // until the program has gone
    const std::lock_guard hold(lock);
    if (std::ranges::find(kept, module.Handle(), &TCodecModule::Handle) == kept.end())
        kept.push_back(module);
}

static QString OwnNotes() { return noteBeginning + QString::number(getpid()) + u'.'; }
static QString NotesOfThread() { return OwnNotes() + QString::number(gettid()) + u'.'; }

static std::mutex trialLock; // guards what follows
static bool isForgotten = false;
static int trialCount = 0;

TPlugInTrial::TPlugInTrial(const QString& fileName)
{
    const std::lock_guard hold(trialLock);
    if (isForgotten)
        return;
    MakeFolders(UserFolder());
    name = UserFolder() + NotesOfThread() + QString::number(++trialCount);
    if (OpenFile(note, name, QIODevice::WriteOnly | QIODevice::Unbuffered) && Lock(note))
        note.write(LineFor(fileName));
}

TPlugInTrial::~TPlugInTrial()
{
    if (name.isEmpty())
        return;
    note.resize(0); // another player may have opened it just now, and gets the lock when it closes
    RemoveFile(name);
}

std::unique_ptr<TPlugInTrial> TFirstWork::Try(const QString& fileName)
{
    return callsLeft > 0 && callsLeft-- ? std::make_unique<TPlugInTrial>(fileName) : nullptr;
}

static void ForgetTrialsBut(const QString& kept)
{
    const std::lock_guard hold(trialLock);
    isForgotten = true;
    for (const FileEntry& entry : ListFolder(UserFolder())) {
        const QString note = NameInFolder(entry.Name);
        if (note.startsWith(OwnNotes()) && (kept.isEmpty() || !note.startsWith(kept)))
            RemoveFile(entry.Name);
    }
}

void ForgetTrials() { ForgetTrialsBut({}); }
void ForgetTrialsOfOtherThreads() { ForgetTrialsBut(NotesOfThread()); }

std::vector<TPlugInProblem> PlugInProblems() { return Problems().All(); }

QStringList TakeNewCrashes() { return Problems().TakeNewCrashes(); }

void NotePlugInProblem(const QString& fileName, const QString& why)
{
    Log("Plug-in ", fileName, ": ", why);
    Problems().Add(fileName, why);
}

void NotePlugInFault(const QString& fileName) { NotePlugInProblem(fileName, Texts::PluginErrorMsg); }

void NoteMissingExport(const QString& fileName, const char* name)
{
    NotePlugInProblem(fileName, missingExport.With(name));
}

void NoteNoModules(const QString& fileName) { NotePlugInProblem(fileName, noModules); }

void NoteOtherVersion(const QString& fileName, int version)
{
    NotePlugInProblem(fileName, otherVersion.With(QString::number(version, 16)));
}

void TryPlugInAgain(const QString& fileName) { Problems().Forget(fileName); }
