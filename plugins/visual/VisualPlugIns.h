// The visualisation plug-ins of a folder. Each runs on a thread of its own, and draws the sound that is being heard
// into a window of its own. Which of them run is remembered.
#pragma once

#include "audio/visual/SoundFeed.h"
#include "engine/Player.h"
#include "plugins/visual/VisualPlugIn.h"

#include <QObject>

struct TVisualOptions;

class TVisualPlugIns : public QObject, TPlayerListener {
public:
    explicit TVisualPlugIns(TPlayer& player);
    ~TVisualPlugIns() override;

    // Nobody looks at them before music plays, or something asks for them. Then they come a little later, and everybody
    // is told that states have changed.
    using TVisualPlugInList = std::vector<std::shared_ptr<TVisualPlugIn>>;
    const TVisualPlugInList& Plugins();
    const QStringList& Files() const { return files; } // also those that are none, or have failed
    void LookAgain();

    void StartModule(TVisualPlugIn& item, int index);
    void StopModule(TVisualPlugIn& item);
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
        std::vector<TVisualPlugIn::TFound> PlugIns;
    };
    void TakeFound(const TFound& found);
    void RememberModules() const;
    TSettingsKey Remembered() const;

    TPlayer& player;
    const TVisualOptions& options;
    const std::shared_ptr<TVisualFeed> feed = std::make_shared<TVisualFeed>();
    TSoundFeed sound { { feed, &feed->Sound } };
    TVisualPlugInList plugins;
    QStringList files;
    std::optional<QString> directory; // none: not looked at yet
    std::vector<std::function<void()>> whenFound;
    bool isLooking = false;
    bool hasStarted = false;
};
