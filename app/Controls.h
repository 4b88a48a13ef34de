// app/Controls.h
// What a person can do with the player: one row for each command, whichever button, key or turn of the wheel it comes
// from. What isn't in the table is shown as not available.
#pragma once

#include "commands/Dispatcher.h"
#include "core/settings/Option.h"

class QKeyEvent;
class QWheelEvent;
struct TPlayer;

struct TControlOptions : TOptionGroup {
    // Steps of seeking, in seconds.
    TOption<int> Play1stSec { *this, "Play1stSec", 5 };
    TOption<int> Play2ndSec { *this, "Play2ndSec", 30 };
    TOption<int> Play3rdSec { *this, "Play3rdSec", 60 };
    TOption<int> Play4thSec { *this, "Play4thSec", 600 };

    // 4: a double click, 7 to 13: the wheel, by the keys that are held. 0 is the usual action.
    TOptionList<int> UserDefineMouseKey { *this, "UserDefineMouseKey", 1, 15, 0 };
    TOptionList<bool> InverseWheel { *this, "InverseWheel", 1, 7, false };
};

class TControls {
public:
    TControls(TPlayer& player, TTntRegistry& settings, QWidget& window);

    std::function<void()> Open; // the dialogs
    std::function<void()> OpenFolder;
    std::function<void()> OpenLast;

    void Press(QKeyEvent& event); // takes it, or leaves it ignored
    void Turn(QWheelEvent& event);
    void RunByName(QStringView name);

    void MouseClicked(Qt::MouseButton button, bool isDouble);

    TControlOptions& Options;

private:
    void AddWindowCommands();
    void AddOpenCommands();
    void AddPlayCommands();
    void AddSeekCommands();
    void AddModeCommands();
    void ToggleFullScreen();
    void StepWindowSize(bool enlarge);
    void RunWheelAction(int action, bool isDown);
    void RunMouseAction(int action);
    void Add(QStringView name, TDispatcher::TCommand command);
    void ShowMessage(const QString& text);
    bool IsOpen() const;

    TPlayer& player;
    QWidget& window;
    int wheelTurned = 0; // eighths of a degree that make no whole step yet
};
