// The loaded files of one kind of module, for sound or for pictures. A file may hold several, each switched by itself.
// What is on is stored, and on again at the next start. On the interface thread, but for the last two.
#pragma once

#include "core/settings/SettingsStore.h"
#include "filterbase/PlugInModule.h"

#include <vantorel/plugins.h>

#include <atomic>
#include <deque>
#include <functional>
#include <mutex>

// The records belong to the library.
template <class Module> struct TDspPlugInBuf {
    QString FileName;
    TCodecModule Library; // null: it couldn't be loaded
    std::vector<Module*> Modules;
    std::vector<bool> Enabled;
    bool HasFailed = false;    // as it was loaded; PlugInProblems() says why
    TFirstWork FirstWork = {}; // of those that are on
};
using TAudioPlugInBuf = TDspPlugInBuf<winampDSPModule>;
using TVideoPlugInBuf = TDspPlugInBuf<vtlDSPModule>;

template <class Module> class TDspPlugInList {
public:
    explicit TDspPlugInList(TSettingsStore& settings);
    ~TDspPlugInList();

    VTLWindow ParentWindow = 0;     // of the modules' own windows
    std::function<void()> Switched; // one went on or off

    // Loads a file that isn't known yet.
    const TDspPlugInBuf<Module>& LoadDspPlugin(const QString& fileName);
    const std::deque<TDspPlugInBuf<Module>>& Files() const { return files; }

    void ConfigDspModule(const QString& fileName, size_t module);
    void EnableDspModule(const QString& fileName, size_t module, bool enable);
    void UnloadDspPlugins();

    void LoadDspPluginList(); // as it was stored; what is so already goes on
    void SaveDspPluginList() const;

    bool IsActive() const { return isActive; }
    // Those that are on, in order. None is switched or unloaded meanwhile.
    void ForEachActive(const std::function<void(Module& module, const QString& fileName)>& use);

private:
    struct TWish {
        QString FileName;
        std::vector<bool> Enabled;
        bool operator==(const TWish&) const = default;
    };
    std::vector<TWish> Stored() const;
    std::vector<TWish> Current() const;
    TSettingsKey Key() const;
    TDspPlugInBuf<Module>& Find(const QString& fileName);
    void ReadModules(TDspPlugInBuf<Module>& file) const;
    void NoteActive();

    TSettingsStore& settings;
    std::atomic<bool> isActive = false;

    // Only the interface's thread changes the files, and with the lock. A module that is called under it may call back.
    std::recursive_mutex lock;
    std::deque<TDspPlugInBuf<Module>> files;
};

extern template class TDspPlugInList<winampDSPModule>;
extern template class TDspPlugInList<vtlDSPModule>;
