// The modules of a folder, for jobs that may want one before they are loaded.
#pragma once

#include "filterbase/FilterContext.h"
#include "filterbase/PlugInModule.h"

#include <QThread>

#include <atomic>
#include <condition_variable>
#include <mutex>

template <class PlugIn> class TPlugInTable {
public:
    using TPlugIns = std::vector<PlugIn>;

    TPlugIns Get() const
    {
        std::lock_guard hold(lock);
        return plugIns;
    }

    // A job waits until they are loaded, but not in vain: where the folder has none, the first item opens at once.
    TPlugIns Get(const TFilterContext& context, QString (*folder)(TSettingsStore&), QStringView beginning)
    {
        if (QThread::currentThread() == QCoreApplication::instance()->thread())
            return Get();
        if (!isBegun && FindPlugIns(folder(*context.Settings), beginning).isEmpty())
            return {};
        std::unique_lock hold(lock);
        changed.wait(hold, context.Stop, [this] { return isLoaded; });
        return plugIns;
    }

    bool IsBegun() const { return isBegun; }
    void Begin()
    {
        std::lock_guard hold(lock);
        isBegun = true;
        isLoaded = false;
    }

    // Answers the plug-ins that were there before.
    TPlugIns Take(TPlugIns newOnes, bool areAll)
    {
        {
            std::lock_guard hold(lock);
            plugIns.swap(newOnes);
            isLoaded = areAll;
        }
        changed.notify_all();
        return newOnes;
    }

private:
    mutable std::mutex lock;
    std::condition_variable_any changed;
    TPlugIns plugIns; // guarded by lock, as the next
    bool isLoaded = false;
    std::atomic<bool> isBegun { false };
};
