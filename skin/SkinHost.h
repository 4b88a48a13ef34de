// The main window's skin. It dresses a frameless widget: panels docked around the stage, the place in the middle
// where a film or the idle picture stands. Which layout is worn follows what plays.
#pragma once

#include "commands/Command.h"
#include "engine/Player.h"
#include "skin/SkinMode.h"

#include <QCursor>
#include <QHash>
#include <QObject>
#include <QPointer>
#include <QRect>
#include <QStringList>

#include <functional>
#include <map>
#include <memory>
#include <optional>

class QWidget;
class TColorTheme;
class TIdleScreen;
class TLayoutChoice;
class TIniFile;
class TModePositions;
class TPanelFrame;
class TPlaceMemory;
class TPlugInTrial;
class TSkinActions;
class TSkinLayout;
class TSkinPackage;
class TSkinPanel;
class TSkinSlider;
class TSoundFeed;
class TStatusDisplay;
class TSettingsStore;
struct TModePosition;
struct TSkinOptions;

// What a skin asks of the player. The numbers are those of core/CommandNames.h.
class ISkinPlayer {
public:
    virtual ~ISkinPlayer() = default;

    virtual const TNowPlaying& Now() const = 0;

    virtual void RunCommand(int command, const TCommandSender& sender) = 0;
    virtual TCommandState QueryCommand(int command) const = 0;

    // The value of a slider or track bar, by TrackBarKindByName: "TrackBarVolume" 0 to 100, "TrackBarTempo" in
    // thousandths. None: there is no such thing here, and the slider shows its line alone.
    virtual std::optional<int> Level(int kind) const = 0;
    virtual void SetLevel(int kind, int value) = 0;

    virtual Time SeekTo(Time position, bool isDragged = false) = 0; // where it leads
    virtual bool SeeksQuickly() const { return false; } // then a film follows the slider while it is dragged
    virtual bool IsFastest() const { return false; }    // a person wants speed before looks: a light layout will do
    virtual bool HasPictureControls() const { return true; } // else panels come out over a film that shall have none
    virtual void ShowMessage(const QString& text) = 0;       // for a moment, over the picture

    // What the labels show that isn't about the open item: album, equaliser preset, television channel and inputs.
    // Labels made of pictures want a number for each input.
    virtual QString LabelText(int kind, bool asNumber) const = 0;

    // A label that stands for a list was clicked: album, equaliser preset, television channel.
    virtual void LabelClicked(int /*kind*/, QWidget& /*label*/) { }
    virtual void LinkClicked(const QString& /*target*/) { } // a page of the skin wants it played

    // A click on a panel or the stage that no control has taken, and that doesn't move the window.
    virtual void MouseClicked(Qt::MouseButton /*button*/, bool /*isDouble*/) { }
};

class TSkinHost : public QObject {
public:
    // `window` becomes frameless. It may be resized, maximised and set to full screen as any widget: the skin
    // follows, and brings its panels out over the film when the mouse comes to the edge.
    TSkinHost(QWidget& window, ISkinPlayer& player, TSettingsStore& settings);
    ~TSkinHost() override;

    // Before the window is first shown: puts on the skin that was worn last. A layout file may be named ("/SKININI").
    void Start(bool opensSomething, const QString& layoutFile = {});
    void LoadOptions(); // again, after they were changed in the store; skin and colours stay

    // The stage. The film's picture is a native child of it that lets the mouse through; who wants the mouse there
    // first installs an event filter.
    TSkinPanel& MainPanel() { return *stage; }

    // After an item has been opened or closed. The layout changes only when the mode or the skin does. With
    // adjustWindow the window is fitted around a stage of the same size.
    void UpdateLayout(bool adjustWindow);
    void ChangeLayout(const QString& fileName); // to another one of the same skin
    TSkinMode Mode() const;
    bool IsFolded() const { return isFolded; } // a person has chosen a layout without a stage
    // Before an item is opened or closed, and when the window closes.
    void SaveModePosition(bool withLayoutName = true);
    // The full screen was entered for the item that opens next, not for what plays.
    void FullScreenIsForNextItem(bool wasFull = false);

    // Every 100 ms: times, sliders, what is on, hidden panels. After a command, UpdateStates alone.
    void Heartbeat();
    void UpdateStates();
    void SetTitleText(const QString& title);
    QString TitleText() const { return title; }

    // Skins. The list holds the built-in one, archives ("Name.vsf") and folders ("*Name").
    const QStringList& SkinList() const { return skinList; }
    QString SkinName() const;
    void SelectSkin(const QString& name);
    void SelectUsualSkin(); // until a person chooses one, it is as large as text
    void ReloadSkin() { SelectSkin(SkinName()); }
    void FollowScale(); // of the desktop, if that has changed
    bool InstallSkinFile(const QString& fileName);

    // Colour themes, by name; see TColorTheme for the special ones. All windows are recoloured at once.
    TColorTheme& Theme() { return *theme; }
    void ChooseTheme(const QString& name);
    void ChooseNextTheme();
    void ApplyColorTheme(); // after the theme's values have been changed

    // Sizes. The stage is what the panels leave of the window.
    QSize PanelsExtent(bool visibleOnly = true) const;
    QMargins PanelMargins() const;
    QSize MinimumSize() const;    // of the window, as the layout wants it
    QSize IdleWindowSize() const; // of the stage while nothing plays
    int CoveredBottom() const;    // of the stage, by panels that have come out over it
    int CoveredTop() const;
    QRect PlaceForStage(QSize stageSize, const QRect& before, bool keepPosition = false); // of a normal window
    QSize FoldedStage(int width); // none, unless the controls are only in the picture
    void ResizeForVideo(QSize stageSize, bool keepPosition = false);
    void SetControlMenuType(int type); // 0 panels, 1 panels that hide from a film, 2 none, 3 panels too

    // What the skin's bars and waves draw: the machine's sound, unless somebody puts other sound here.
    TSoundFeed& SoundFeed() { return *soundFeed; }

    // Hints of the language file's section "ToolTip". `shortcut` gives the key of a menu item, for "%Item%" in a hint.
    // The controls that stand already take them too.
    void LoadToolTips(const TIniFile& file, const std::function<QString(const QString& menuItem)>& shortcut);

    // What the main window does in its own way.
    std::function<void(Qt::WindowStates)> SetWindowState;     // enters and leaves full screen; else the widget's way
    std::function<void(const QRect&, bool isAlone)> SetPlace; // alone: the windows that are glued to it stay
    std::function<QSize(QSize, Qt::Edges dragged)> ConstrainSize; // keeps the picture's ratio
    std::function<bool()> IsMinimumSize = [] { return false; };
    std::function<void()> OnSplitterMoved;
    std::function<void(const QString&)> Report; // a problem that the user should know; else a message box
    std::function<void()> PicturesChanged;      // by another skin or theme, for windows that wear no layout

    // The other windows whose places each mode remembers; their owners set them.
    QPointer<QWidget> PlayListWindow, ControlBoxWindow;
    std::function<void(TSkinPanel& panel)> OnDockPlayList; // a panel wants to hold the playlist

    // For the skin's own parts, and for the layouts of other windows.
    ISkinPlayer& Player() { return player; }
    TSkinPackage& Package() { return *package; }
    TIdleScreen& IdleScreen() { return *idle; }
    TSkinActions& Actions() { return *actions; }
    TSkinLayout& Layout() { return *layout; }
    TPlaceMemory& Memory() { return *memory; } // of the main window's place
    const TSkinOptions& Options() const { return *options; }
    void Add(TSkinLayout& sideWindow); // is recoloured and updated with the main one
    void Remove(TSkinLayout& sideWindow);
    void RunCommand(int command, const TCommandSender& sender);
    void HidePopups();
    std::unique_ptr<TPlugInTrial> TrySkin() const; // held while something of it is built; null: it is the player's own
    void PanelsChanged();
    void MouseMoved();
    void DockPlayList(TSkinPanel& panel);
    QString HintFor(int command, const QString& standard) const;
    QCursor Cursor(Qt::CursorShape shape) const;               // the skin's own, where it has one
    int StoredChoice(const QString& name, int standard) const; // what a control remembers of a click
    void StoreChoice(const QString& name, int choice);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void LoadSkin(const QString& name);
    QString UsualSkin() const;
    bool LoadLayout(bool adjustWindow, const QString& named); // false: the old one suits
    void WearLayout(const TIniFile& file, TSkinMode mode);
    void StoreTheme();
    void LoadCursors();
    void FitWindow(QSize stageSize, bool wasMinimum);
    void Place(const QRect& place, bool isAlone);
    void RestorePosition(const TModePosition& position);
    void UpdateSliders(TSkinLayout& each);
    void FeedVisuals();
    void ShowLevel(TSkinSlider& slider);
    void ReportMissing();
    template <class TAction> void ForEachLayout(TAction action)
    {
        action(*layout);
        for (TSkinLayout* side : sideWindows)
            action(*side);
    }

    QWidget& window;
    ISkinPlayer& player;
    TSettingsStore& settings;
    TSkinOptions* options;
    std::unique_ptr<TColorTheme> theme;
    std::unique_ptr<TSkinPackage> package;
    std::unique_ptr<TSkinActions> actions;
    std::unique_ptr<TSoundFeed> soundFeed;
    TSkinPanel* stage; // the window's child
    std::unique_ptr<TSkinLayout> layout;
    std::vector<TSkinLayout*> sideWindows;
    std::unique_ptr<TLayoutChoice> choice;
    std::unique_ptr<TPanelFrame> frame;
    std::unique_ptr<TPlaceMemory> memory;
    std::unique_ptr<TIdleScreen> idle;
    std::unique_ptr<TStatusDisplay> status;
    std::unique_ptr<TModePositions> positions;

    QStringList skinList;
    QString wornSkin;                    // of the layout that stands
    std::unique_ptr<TPlugInTrial> trial; // of a skin that was just put on
    QString title;
    QHash<int, QString> toolTips;
    QHash<QString, QString> ownHints; // by what the skin says, for commands that do several things
    std::map<Qt::CursorShape, QCursor> cursors;
    int tick = 0, trialEnd = 0;
    double dotsPerInch = 0;            // for which the skin was put on
    bool isAtRest = true;              // nothing plays in the layout
    bool hasOpenedStage = false;       // for controls that are only in the picture
    bool isFolded = false;             // a person has chosen a layout without a stage
    std::optional<int> unfoldedHeight; // of the stage
};
