/*
 * Keeps a list of plug-in files for sound or for pictures, switches their modules one by one, and
 * hands those that are on to the thread that processes a block or picture. Find loads a file at
 * its first use and leaves an entry even when that fails; EnableDspModule calls Init or Quit and
 * then refreshes the flag that ForEachActive looks at first. The list changes under the lock that
 * ForEachActive holds for a whole pass, so no pass meets a half-changed list. Stored and Current
 * bring settings and list into one form, to be compared before anything is loaded again.
 */
#include "plugins/dsp/DspPlugInList.h"

#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "platform/text/Files.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/pictures/PluginHost.h"
#include "widgets/MessageForm.h"

namespace {

struct TSoundNames {
    using TGetHeader = decltype(&winampDSPGetHeader2);
    static constexpr const char *Header = "winampDSPGetHeader2", *OtherHeader = "vtlDSPGetHeader2";
    static constexpr QLatin1StringView List { "BaseAudioPlugInList" };
};
struct TPictureNames {
    using TGetHeader = decltype(&vtlDSPGetHeader2);
    static constexpr const char *Header = "vtlDSPGetHeader2", *OtherHeader = "winampDSPGetHeader2";
    static constexpr QLatin1StringView List { "BaseVideoPlugInList" };
};
template <class Module>
using TNames = std::conditional_t<std::is_same_v<Module, winampDSPModule>, TSoundNames, TPictureNames>;

constexpr int mostModules = 1000; // of a file that never ends

void ShowPluginError() { WideMessageDlg(Texts::PluginErrorMsg, ErrorMessage); }

bool HasFailed(const QString& fileName)
{
    // The copy needs a name: `find` answers an iterator into it, which must still be good when it
    // is compared with end().
    const std::vector<TPlugInProblem> problems = PlugInProblems();
    return std::ranges::find(problems, fileName, &TPlugInProblem::FileName) != problems.end();
}

template <class File> bool IsInUse(const File& file)
{
    return std::ranges::find(file.Enabled, true) != file.Enabled.end();
}

} // namespace

template <class Module>
TDspPlugInList<Module>::TDspPlugInList(TSettingsStore& settings)
    : settings(settings)
{
}

template <class Module> TDspPlugInList<Module>::~TDspPlugInList() { UnloadDspPlugins(); }

// ---- loading --------------------------------------------------------------------------------------

template <class Module> void TDspPlugInList<Module>::ReadModules(TDspPlugInBuf<Module>& file) const
{
    using Names = TNames<Module>;
    typename Names::TGetHeader getHeader = nullptr;
    if (!file.Library.Bind(getHeader, Names::Header)) {
        // A file that has the other kind's export belongs in the other list. It stays here without
        // modules, and no problem is noted.
        if (void (*other)() = nullptr; !file.Library.Bind(other, Names::OtherHeader))
            NoteMissingExport(file.FileName, Names::Header);
        return;
    }
    const TPlugInTrial trial(file.FileName);
    int version = 0;
    // The count so far is the next index. A plug-in with two modules answers for 0 and 1 and gives
    // null for 2, which ends the loop.
    while (file.Modules.size() < mostModules) {
        const auto* header = getHeader();
        version = header ? header->version : 0;
        Module* module = header && header->getModule ? header->getModule(int32_t(file.Modules.size())) : nullptr;
        if (!module)
            break;
        // Filled in before Init can run, and only here, so ParentWindow has to be set before the
        // first file is loaded.
        module->hwndParent = ParentWindow;
        module->hDllInstance = file.Library.Handle();
        if constexpr (std::is_same_v<Module, vtlDSPModule>)
            module->host = &PluginHost();
        file.Modules.push_back(module);
        file.Enabled.push_back(false);
    }
    // The version counts only when no module came. With 1 the file is noted as empty; anything
    // else, also the 0 of a null header, is noted as another version.
    constexpr int knownVersion = 1;
    if (file.Modules.empty())
        version == knownVersion ? NoteNoModules(file.FileName) : NoteOtherVersion(file.FileName, version);
}

template <class Module> TDspPlugInBuf<Module>& TDspPlugInList<Module>::Find(const QString& fileName)
{
    auto found = std::ranges::find(files, fileName, &TDspPlugInBuf<Module>::FileName);
    if (found != files.end()) {
        // A failed file isn't loaded again while its problem is still noted. Once that is gone it
        // is loaded afresh into the same slot, and so keeps its place in the order.
        if (!found->HasFailed || HasFailed(fileName))
            return *found;
        std::lock_guard hold(lock); // a person wants it to be tried again, and it may be another file by now
        *found = {};
    }
    // Loaded and read without the lock, so that sound and pictures don't wait for it.
    TDspPlugInBuf<Module> file { fileName, LoadPlugIn(fileName), {}, {} };
    // If reading fails midway, the modules found until then go too, since they belong to the
    // library that is let go.
    if (file.Library && !CallPlugIn(fileName, [&] { ReadModules(file); }))
        file = { fileName, {}, {}, {} };
    file.HasFailed = HasFailed(fileName);
    std::lock_guard hold(lock);
    // Adding at the end of a deque leaves references to its other elements good, so an entry
    // answered earlier can still be used.
    return found != files.end() ? *found = std::move(file) : files.emplace_back(std::move(file));
}

template <class Module> const TDspPlugInBuf<Module>& TDspPlugInList<Module>::LoadDspPlugin(const QString& fileName)
{
    return Find(fileName);
}

template <class Module> void TDspPlugInList<Module>::UnloadDspPlugins()
{
    std::deque<TDspPlugInBuf<Module>> ended;
    {
        // Waits for a running pass to end. Afterwards other threads find an empty list, and Quit
        // can be called without the lock. Switched isn't called here; that is left to the caller.
        std::lock_guard hold(lock);
        ended.swap(files);
        isActive = false;
    }
    // The last file goes first. Its entry is destroyed only after Quit and Forget, which still
    // need the module records and the library's handle.
    for (; !ended.empty(); ended.pop_back()) {
        const TDspPlugInBuf<Module>& file = ended.back();
        for (size_t i = 0; i < file.Modules.size(); i++) {
            if (file.Enabled[i] && file.Modules[i]->Quit)
                CallPlugIn([&] { file.Modules[i]->Quit(file.Modules[i]); });
        }
        TPlugInMessages::Forget(file.Library.Handle());
    }
}

// ---- switching ------------------------------------------------------------------------------------

template <class Module> void TDspPlugInList<Module>::ConfigDspModule(const QString& fileName, size_t index)
{
    // The lock isn't taken: Config may come while the module works, and holding it would stop the
    // sound or picture until Config returns.
    const TDspPlugInBuf<Module>& file = Find(fileName);
    if (index >= file.Modules.size() || !file.Modules[index]->Config)
        return;
    KeepLoaded(file.Library);
    if (!CallPlugIn([module = file.Modules[index]] { module->Config(module); }))
        ShowPluginError();
}

template <class Module> void TDspPlugInList<Module>::EnableDspModule(const QString& fileName, size_t index, bool enable)
{
    TDspPlugInBuf<Module>& file = Find(fileName);
    // No such module, or nothing to change: neither Switched nor a message follows, but Find has
    // loaded the file by now.
    if (index >= file.Modules.size() || file.Enabled[index] == enable)
        return;
    bool isDone = false;
    {
        const TPlugInTrial trial(fileName);
        // Keeps Init and Quit from running while another thread is inside ForEachActive.
        std::lock_guard hold(lock);
        isDone = CallPlugIn([enable, module = file.Modules[index]] {
            if (enable && module->Init)
                module->Init(module);
            else if (!enable && module->Quit)
                module->Quit(module);
        });
        // A module whose Init failed stays off, and one whose Quit failed counts as off too. What
        // Init answers isn't looked at.
        file.Enabled[index] = enable && isDone;
        file.FirstWork = {};
        NoteActive();
    }
    if (!IsInUse(file))
        TPlugInMessages::Forget(file.Library.Handle());
    // Called after the lock is released, also when the call failed, and before the message, so
    // that listeners already know the new state.
    if (Switched)
        Switched();
    if (!isDone)
        ShowPluginError();
}

template <class Module> void TDspPlugInList<Module>::NoteActive()
{
    isActive = std::ranges::any_of(files, IsInUse<TDspPlugInBuf<Module>>);
}

template <class Module>
void TDspPlugInList<Module>::ForEachActive(const std::function<void(Module&, const QString&)>& use)
{
    // Read without the lock, so a thread has nothing to wait for while all is off. If it changes
    // just after, the flags below still decide.
    if (!isActive)
        return;
    std::lock_guard hold(lock);
    for (TDspPlugInBuf<Module>& file : files) {
        // Lasts until the file's modules have had their turn; null for a file with nothing on.
        const auto trial = IsInUse(file) ? file.FirstWork.Try(file.FileName) : nullptr;
        for (size_t i = 0; i < file.Modules.size(); i++) {
            if (file.Enabled[i]) // if it throws, the others still get their turn
                CallPlugIn([&] { use(*file.Modules[i], file.FileName); });
        }
    }
}

// ---- the stored list ------------------------------------------------------------------------------

template <class Module> TSettingsKey TDspPlugInList<Module>::Key() const
{
    return settings.OpenArea().Open(TNames<Module>::List);
}

template <class Module> std::vector<typename TDspPlugInList<Module>::TWish> TDspPlugInList<Module>::Stored() const
{
    std::vector<TWish> wishes;
    for (const QString& name : Key().GetKeyNames()) {
        const TSettingsKey key = Key().Open(name);
        TWish wish { ExpandAppRelativePath(key.ReadString({})), {} };
        if (!FileExists(wish.FileName))
            continue;
        // Flags are numbered from 0 without a gap: with "0" true and "1" false it becomes { true,
        // false }, and the first missing number ends it.
        for (int i = 0; key.ValueExists(QString::number(i)); i++)
            wish.Enabled.push_back(key.ReadBool(QString::number(i)));
        wishes.push_back(std::move(wish));
    }
    return wishes;
}

template <class Module> std::vector<typename TDspPlugInList<Module>::TWish> TDspPlugInList<Module>::Current() const
{
    std::vector<TWish> wishes;
    for (const TDspPlugInBuf<Module>& file : files) {
        if (IsInUse(file))
            wishes.push_back({ file.FileName, file.Enabled });
    }
    return wishes;
}

template <class Module> void TDspPlugInList<Module>::LoadDspPluginList()
{
    const std::vector<TWish> wishes = Stored();
    // Order counts as well as flags, because modules work in the order of the files.
    if (wishes == Current())
        return;
    // Starting from an empty list puts the files in the stored order.
    UnloadDspPlugins();
    for (const TWish& wish : wishes) {
        for (size_t i = 0; i < wish.Enabled.size(); i++)
            EnableDspModule(wish.FileName, i, wish.Enabled[i]);
    }
    // Needed when nothing is stored: the files were unloaded, and no EnableDspModule has told of
    // it.
    if (Switched)
        Switched();
}

template <class Module> void TDspPlugInList<Module>::SaveDspPluginList() const
{
    // Otherwise entries of a longer, earlier list would survive and be loaded again.
    settings.OpenArea().DeleteKey(TNames<Module>::List);
    for (int number = 0; const TDspPlugInBuf<Module>& file : files) {
        // The number also advances for files that are skipped: with A on, B off and C on, A is
        // written under 0 and C under 2.
        const TSettingsKey key = Key().Open(QString::number(number++));
        if (!IsInUse(file) || !FileExists(file.FileName))
            continue;
        key.WriteString({}, MakeAppRelativePath(file.FileName));
        for (size_t i = 0; i < file.Enabled.size(); i++)
            key.WriteBool(QString::number(i), file.Enabled[i]);
    }
}

// The member functions are defined only in this file, and the header declares both kinds extern,
// so other files link to these two.
template class TDspPlugInList<winampDSPModule>;
template class TDspPlugInList<vtlDSPModule>;
