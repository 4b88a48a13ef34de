// app/Controls.h
// What a person can do with the player: one row for each command, whichever button, key or turn of the wheel it comes
// from. What isn't in the table is shown as not available.
#pragma once

#include "core/settings/Option.h"
#include "menus/MyPopupList.h"
#include "skin/CommandTable.h"

class QKeyEvent;
class QWheelEvent;
class TTranslator;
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

class TControls : public ISkinPlayer {
public:
    TControls(TPlayer& player, TTntRegistry& settings, QWidget& window, TTranslator& translator);

    std::function<void()> Open; // the dialogs
    std::function<void()> OpenFolder;
    std::function<void()> OpenLast;

    void Press(QKeyEvent& event); // takes it, or leaves it ignored
    void Turn(QWheelEvent& event);
    void RunByName(QStringView name);

    const TNowPlaying& Now() const override;
    void RunCommand(int command, const TCommandSender& sender) override;
    TCommandState QueryCommand(int command) const override { return commands.Query(command); }
    std::optional<int> Level(int kind) const override;
    void SetLevel(int kind, int value) override;
    void SeekTo(Time position) override;
    bool SeeksQuickly() const override;
    bool IsFastest() const override;
    void ShowMessage(const QString& text) override;
    QString LabelText(int kind, bool asNumber) const override;
    void MouseClicked(Qt::MouseButton button, bool isDouble) override;

    std::function<void(const QString&)> Say; // for a moment, over the picture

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
    void PopUpMenu(QWidget* below);
    bool IsOpen() const;

    TPlayer& player;
    QWidget& window;
    TTranslator& translator;
    TCommandTable commands;
    TMyPopupList popups;
    QPointer<QWidget> sender; // of the command that runs
    int wheelTurned = 0;      // eighths of a degree that make no whole step yet
};
