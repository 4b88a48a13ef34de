// Other people's additions to the player, "gen_*.so". They watch its messages, add rows and pages, and may serve files
// that the player can't reach. Everything here runs on the interface thread.
#pragma once

#include "engine/Listeners.h"
#include "plugins/input/PlugInTable.h"

#include <vantorel/filters.h>

struct TPlayer;

struct TGeneralPlugIn {
    QString Path;
    TCodecModule Library;
    winampGeneralPurposePlugin* Module = nullptr; // the plug-in's own
    decltype(&::GetIStream) GetIStream = nullptr;
    decltype(&::GetIBaseFilter) GetIBaseFilter = nullptr;
    decltype(&::GetMerit) GetMerit = nullptr;
};

class TGeneralPlugIns : TPlayerListener {
public:
    explicit TGeneralPlugIns(TPlayer& player);
    ~TGeneralPlugIns() override;

    // In the place of those that were loaded. It returns at once, and they begin when their files have been read.
    void LoadGeneralPlugIns(const QString& folder);
    void UnloadGeneralPlugIns();
    void Reload();                       // from the folder that the options name
    void Configure(const QString& path); // shows the plug-in's own window, if it is still loaded
    const std::vector<TGeneralPlugIn>& WinampGenPlugins() const { return plugIns; }

private:
    void Heartbeat(bool isSlow) override;
    void ItemOpened() override;
    void Begin(std::vector<TGeneralPlugIn> found);
    void TakeBack(const TGeneralPlugIn& plugIn);

    TPlayer& player;
    std::vector<TGeneralPlugIn> plugIns; // in the order of their names
    using TServing = TPlugInTable<TGeneralPlugIn>;
    const std::shared_ptr<TServing> serving; // those of them that serve files
    std::shared_ptr<int> wanted;             // the list that is being read
};
