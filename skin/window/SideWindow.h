// What the playlist and the control box share: a frameless window beside the main one. It wears a layout of the skin,
// sticks to its neighbours, and comes back in its place. The last lines of an heir's constructor are
//
//     LoadSkin();
//     RestorePlace({ 360, 453 }); // at 100 %
#pragma once

#include "commands/MenuNode.h"
#include "filterbase/pictures/Pixels.h"
#include "skin/package/SkinScale.h"

#include <QTimer>
#include <QWidget>

#include <functional>
#include <memory>
#include <optional>

class TIniFile;
class TSkinButton;
class TSkinHost;
class TSkinLayout;
class TSkinPanel;
class TStickyWindow;
struct TSkinPlace;

class TSideWindow : public QWidget {
public:
    struct TKind {
        const char* Name;       // of the window: its section in language files
        const char* AreaName;   // of the panel that fills it, for layouts
        const char* Prefix;     // of the settings of its place: "PL"
        const char* LayoutName; // a skin may have one for each mode: "AudioPlayList.ini"
        const char* Background; // unless the layout names another picture
        bool IsSizable;         // then its size is stored too
    };
    TSideWindow(TPlayer& player, const TKind& kind, TOption<int>& alpha);
    ~TSideWindow() override;

    // Another layout of the same skin; empty: the one that was asked for last. What stands already is only recoloured.
    void LoadSkin(const QString& layoutName = {});
    TSkinLayout& Layout() const { return *layout; }

    void Appear();                                // with the keys, if the player has them
    std::optional<QRect> ChosenPlace() const;     // though it may have stepped aside; none: nobody has placed it
    void GoTo(const std::optional<QRect>& place); // of the mode that begins; none: it goes with the main window
    void DockIn(QWidget* panel);                  // which it fills; null: it is a window again

    void PopupSystemMenu(QWidget* control);
    std::function<void()> OnClose; // a person has closed it

    // A skin's own menus name the rows of this window with a "*" in front.
    std::optional<TMenuNode> FindOwnRow(const QString& name);
    static TSideWindow* Around(QWidget* control); // null: it stands in none

protected:
    // The window's own buttons wear the picture that is named after them, and send a command.
    TSkinButton& AddButton(TSkinPanel& panel, const char* name, QStringView command, const TSkinPlace& place);
    void RestorePlace(QSize size);

    virtual void ShowDefaultLayout() { }              // before a layout goes; the own buttons are shown already
    virtual void SkinLoaded() { }                     // a layout was built or recoloured; `Background` is right
    virtual void ActiveChanged() { }                  // see `IsActive`
    virtual TMenuNode::TRows OwnRows() { return {}; } // other than those of the system menu; see `OwnRow`
    bool IsActive() const { return isActive; }

    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override; // the player's keys

    TPlayer& player;
    TSkinPanel& Area; // `OnPaint` is the heir's
    TPixels Background;
    TSkinScale Scale; // of a size that nobody has chosen; the heir knows it when the skin is loaded

private:
    TMenuNode SystemMenu();
    void LoadPictures();
    void MakeSticky();
    void UpdateRegion();
    void SetActive(bool active);
    void MainChanges(const QEvent& event);
    void Rests();
    void StorePlace();
    void Settle();
    void TakeSize(QSize wanted, std::optional<int> room = {}); // no higher than that
    void FitHeight(QSize wanted);
    QSize ChosenSize() const; // by a person, though there may be no room for it; else that of some skin
    bool HidesAnother(const QRect& place) const;
    bool IsAtHome() const { return !isToSettle && pos() != standIn; }
    QRect PlaceAtHome() const;
    QPoint PlaceBesideMain() const;

    // Where a person left it.
    struct THome {
        QPoint Place;
        QSize Size;                       // that it had there; a larger skin changes it
        std::optional<Qt::Corner> Corner; // of the main window, while it is glued to that
        QPoint CornerPlace;               // where that corner was
        bool Overlaps;                    // the playlist or the control box
        bool IsOnFilm = false;            // that filled the screen, though another one was free
    };

    const TKind kind;
    TOption<int>& alpha;
    std::unique_ptr<TSkinLayout> layout;
    std::vector<TSkinButton*> buttons;
    TStickyWindow* sticky = nullptr; // while it is a window
    QString asked, built;            // names of layouts
    std::optional<THome> home;
    std::optional<QPoint> standIn; // where it stands because it can't be seen at home
    bool wouldHideFilm = false;    // at home, when it last settled
    QSize standard;                // at 100 %, for a sizable one
    QSize given, chosen;           // it has this one instead of that one: the skin is larger, or the room small
    bool wasMainHeld = false;      // by a hand that moved it, when this one last rested
    bool isToSettle = false;       // as soon as it and the main window rest
    QTimer resting;
    std::optional<std::optional<QRect>> dueWhenRestored; // see `GoTo`, which has to wait while it is minimised
    bool isActive = true;
    bool isPlaced = false;
    bool isMainClosed = false;
};

// The layout that a side window would wear now, and the name of its file. None: the skin has no such thing.
std::optional<TIniFile> LoadSideLayout(TSkinHost& skin, QString& name, bool hasVariants);

// A row or sub-menu of a side window, with its caption from that window's section of the language file.
TMenuNode OwnRow(const char* form, TMenuNode row);

// From 100 % down to 10 %.
TMenuNode AlphaLevels(const QString& name, const QString& caption, const QString& prefix, TOption<int>& alpha);
