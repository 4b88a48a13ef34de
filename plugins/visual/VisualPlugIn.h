// One visualisation plug-in: its modules, of which one may run. On the interface's thread.
#pragma once

#include "plugins/visual/VisualHeader.h"
#include "plugins/visual/VisualPlugInThread.h"

#include <optional>

class TEmbedWindows;

class TVisualPlugIn {
public:
    // What a worker has found; nothing in a file that is no such plug-in.
    struct TFound {
        QString FileName;
        QString Name;
        std::vector<TVisualModule> Modules;
        bool operator==(const TFound&) const = default;
    };
    static std::optional<TFound> LookInto(const QString& fileName);

    TVisualPlugIn(const TFound& found, VTLWindow ownerWindow, std::shared_ptr<const TVisualFeed> feed);
    ~TVisualPlugIn();

    bool Is(const TFound& other) const { return found == other; }
    const QString& FileName() const { return found.FileName; }
    const QString& GetPluginName() const { return found.Name; }
    const std::vector<TVisualModule>& Modules() const { return found.Modules; }
    int GetCurrentIndex() const; // of the one that runs; -1: none

    void StartModule(int index); // in place of the one that runs; nothing happens for one that isn't there
    void StopModule();
    void ConfigModule(int index);                 // shows the module's own settings
    bool WasClosed(const TEmbedWindows& windows); // since it was last asked: the frame of the one that runs

private:
    bool Has(int index) const { return index >= 0 && index < int(found.Modules.size()); }
    TVisualPlugInThread::TJob JobOf(int index) const { return { found.FileName, index, ownerWindow, feed }; }

    const TFound found;
    const VTLWindow ownerWindow;
    const std::shared_ptr<const TVisualFeed> feed;
    std::shared_ptr<TVisualPlugInThread> thread; // the last one, which may have ended
    bool hasFrame = false;
};
