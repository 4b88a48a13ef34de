// The visualisation plug-ins of a folder. Each runs on a thread of its own, and draws the sound that is being heard
// into a window of its own. Which of them run is remembered.
#pragma once

#include "audio/visual/SoundFeed.h"
#include "engine/Player.h"
#include "plugins/visual/DCWAVisualPluginItem.h"

#include <QObject>

struct TVisualOptions;

class TDCWAVisualWrapper : public QObject, TPlayerListener {
public:
    explicit TDCWAVisualWrapper(TPlayer& player);
    ~TDCWAVisualWrapper() override;

    // Nobody looks at them before music plays, or something asks for them. Then they come a little later, and everybody
    // is told that states have changed.
    using TDCWAVisualPluginList = std::vector<std::shared_ptr<TDCWAVisualPluginItem>>;
    const TDCWAVisualPluginList& Plugins();
    const QStringList& Files() const { return files; } // also those that are none, or have failed
    void LookAgain();

    void StartModule(TDCWAVisualPluginItem& item, int index);
    void StopModule(TDCWAVisualPluginItem& item);
    void StartModule(const QString& fileName, int index); // of whichever folder and case

private:
    void ItemOpened() override;
    void Seeks(Time) override { feed->Sound.FallSilent(); }
    void SettingsReplaced() override { OptionsChanged(); }
    void Heartbeat(bool isSlow) override;

    void OptionsChanged();
    void LookIntoDirectory();
    struct TFound {
        QStringList Files;
        std::vector<TDCWAVisualPluginItem::TFound> PlugIns;
    };
    void TakeFound(const TFound& found);
    void RememberModules() const;
    TSettingsKey Remembered() const;

    TPlayer& player;
    const TVisualOptions& options;
    const std::shared_ptr<TVisualFeed> feed = std::make_shared<TVisualFeed>();
    TSoundFeed sound { { feed, &feed->Sound } };
    TDCWAVisualPluginList plugins;
    QStringList files;
    std::optional<QString> directory; // none: not looked at yet
    std::vector<std::function<void()>> whenFound;
    bool isLooking = false;
    bool hasStarted = false;
};
