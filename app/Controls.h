// app/Controls.h
// What a person can do with the player: one row for each command, whichever button, key or turn of the wheel it comes
// from. What isn't in the table is shown as not available.
#pragma once

#include "commands/Dispatcher.h"
#include "core/settings/Option.h"

class QKeyEvent;
struct TPlayer;

struct TControlOptions : TOptionGroup {
    // Steps of seeking, in seconds.
    TOption<int> Play1stSec { *this, "Play1stSec", 5 };
    TOption<int> Play2ndSec { *this, "Play2ndSec", 30 };
    TOption<int> Play3rdSec { *this, "Play3rdSec", 60 };
    TOption<int> Play4thSec { *this, "Play4thSec", 600 };
};

class TControls {
public:
    TControls(TPlayer& player, TTntRegistry& settings, QWidget& window);

    std::function<void()> Open; // the dialogs
    std::function<void()> OpenFolder;
    std::function<void()> OpenLast;

    void Press(QKeyEvent& event); // takes it, or leaves it ignored
    void RunByName(QStringView name);

    TControlOptions& Options;

private:
    void AddOpenCommands();
    void AddPlayCommands();
    void AddSeekCommands();
    void AddModeCommands();
    void Add(QStringView name, TDispatcher::TCommand command);
    void ShowMessage(const QString& text);
    bool IsOpen() const;

    TPlayer& player;
    QWidget& window;
};
