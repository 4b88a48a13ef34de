// The folder of other people's picture filters. Those that are on work one after the other, at the head of the player's
// own. On the interface thread.
#pragma once

#include "core/settings/SettingsStore.h"
#include "plugins/pictures/DScalerChain.h"

#include <QObject>

struct TPlayer;
struct TVideoOptions;

class TDScalerPlugIns : QObject {
public:
    explicit TDScalerPlugIns(TPlayer& player);
    ~TDScalerPlugIns() override;

    // Filters first, then deinterlacers, each in the order of their files. They are loaded when somebody asks, or when
    // they are in use.
    const std::vector<std::unique_ptr<TDScalerFilter>>& Filters();
    void LoadAgain();
    void Enable(TDScalerFilter& filter, bool enable);

    // The next picture is made with it. It is kept.
    void Change(VTLFilterSetting& setting, int value);
    void Change(VTLFilterSetting& setting, const QString& text);
    void ChangeToDefault(VTLFilterSetting& setting);

private:
    void LoadDScalerPlugins(const QString& folder);
    void UnloadDScalerPlugins();
    void ReadSetting(VTLFilterSetting& setting);
    void Set(VTLFilterSetting& setting, intptr_t value);
    TSettingsKey Key() const;
    void Join();

    TPlayer& player;
    const TVideoOptions& options;
    const std::shared_ptr<TDScalerChain> chain; // a streaming thread may hold it for a moment longer
    bool isOn = false;
    QString folder; // from which they were loaded
};
